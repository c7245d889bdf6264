import { type AnyRecord, type Call, decode, encode, requestOf } from '../engine/schema/codec'
import { GroupOutPeer, OutPeer, UserOutPeer } from '../engine/schema/structs'
import { FatSeqUpdate, WeakUpdate } from '../engine/schema/sync'
import { readUpdate, type Update } from './changes'
import { findGroup } from './groups'
import type { Handlers } from './handlers'
import { findUser, outPeerOf, type UserRow } from './people'
import { plainPhone } from './phones'
import { randomLong, type Service } from './service'
import type { Session } from './sessions'

/** Somebody who uses the service without a client: the other side of a test. */
export interface Account {
  readonly id: number
  /** How others name this account in their requests. */
  readonly peer: OutPeer
  readonly userPeer: UserOutPeer
  /** Updates that this device got, oldest first. */
  readonly updates: Update[]
  /** Places in the account's count of changes that reached this device, pushed or in an answer. */
  readonly seqs: number[]
  /** Carries a request out at once; throws RpcFailure where a client would get an error. */
  call<A>(request: Call<A>): A
  /** A group as this account names it. */
  group(id: number): { peer: OutPeer; groupPeer: GroupOutPeer }
}

export function openAccount(service: Service, handlers: Handlers, sessions: Map<bigint, Session[]>, phone: string, name = phone): Account {
  const { store } = service
  const plain = plainPhone(phone)
  const user =
    store.get<UserRow>('SELECT * FROM users WHERE phone = ?', plain) ??
    store.get<UserRow>(
      'INSERT INTO users (hash, phone, name, created) VALUES (?, ?, ?, ?) RETURNING *',
      randomLong(),
      plain,
      name,
      service.now(),
    )!
  const updates: Update[] = []
  const seqs: number[] = []
  const session: Session = {
    id: randomLong(),
    authId: randomLong(),
    isOpen: true,
    push(header, body) {
      if (header === FatSeqUpdate.header) {
        const box = decode(FatSeqUpdate, body)
        seqs.push(box.seq)
        updates.push({ ...readUpdate(box.updateHeader, box.update), updateDate: box.date })
      } else if (header === WeakUpdate.header) {
        const box = decode(WeakUpdate, body)
        updates.push({ ...readUpdate(box.updateHeader, box.update), updateDate: box.date })
      }
    },
  }
  sessions.set(session.authId, [session])
  store.run('INSERT INTO logins (auth, user, app, device, started) VALUES (?, ?, 0, ?, ?)', session.authId, user.id, 'Test', service.now())
  const { uid, accessHash } = outPeerOf(findUser(service, user.id)!)
  return {
    id: uid,
    peer: OutPeer({ type: 'PRIVATE', id: uid, accessHash }),
    userPeer: UserOutPeer({ uid, accessHash }),
    updates,
    seqs,
    call<A>(request: Call<A>): A {
      const type = requestOf(request) as unknown as AnyRecord & { answer?: AnyRecord }
      const reply = handlers.answer(service, session, type.header!, encode(type, request))
      const answer = type.answer && decode(type.answer, reply.body)
      if (answer && 'seq' in answer) seqs.push(answer.seq)
      return answer as A // the record that the request's declaration names
    },
    group(id) {
      const accessHash = BigInt(findGroup(service, id)!.hash)
      return { peer: OutPeer({ type: 'GROUP', id, accessHash }), groupPeer: GroupOutPeer({ groupId: id, accessHash }) }
    },
  }
}
