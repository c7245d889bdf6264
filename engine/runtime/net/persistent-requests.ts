/*
 * Takes stored requests from an earlier start, sends them through the broker and shrinks the store
 * as they finish. The bytes are decoded once into a State that the callbacks of all requests
 * share. Each outcome replaces a list in that State where needed and then writes the whole of it
 * back, so what is still open stays stored.
 */
import { bytes, decode, encode, i32, i64, list, type Of, of, str, struct } from '../../schema/codec'
import { asError, logWarning } from '../log'
import type { Body } from './rpc-records'

const TAG = 'PersistentRequests'

const PersistentRequest = struct('PersistentRequest', { header: i32(1), body: bytes(2) })
/**
 * Without a request, the entry only records that the one with this key and time is finished.
 */
const KeyedPersistentRequest = struct('KeyedPersistentRequest', { key: str(1), time: i64(2), request: of(3, PersistentRequest).opt })

// The entries are read one by one, so that a damaged one doesn't take the others with it.
const PersistentRequestsState = struct('PersistentRequestsState', { requests: list(bytes(1)), keyed: list(bytes(2)) })
type State = { requests: Of<typeof PersistentRequest>[]; keyed: Of<typeof KeyedPersistentRequest>[] }

/**
 * An empty array from flatMap leaves a damaged entry out. It is then missing from the State too,
 * so the next write removes it from the store.
 */
function readEach<V>(stored: readonly Uint8Array[], read: (bytes: Uint8Array) => V): V[] {
  return stored.flatMap((one) => {
    try {
      return [read(one)]
    } catch (failure) {
      logWarning(TAG, `A stored request cannot be read: ${asError(failure).message}`)
      return []
    }
  })
}

/**
 * Nothing stored and an unreadable whole both give an empty State, from which nothing is sent and
 * nothing written.
 */
function readState(stored: Uint8Array | null): State {
  if (!stored) return { requests: [], keyed: [] }
  try {
    const { requests, keyed } = decode(PersistentRequestsState, stored)
    return {
      requests: readEach(requests, (one) => decode(PersistentRequest, one)),
      keyed: readEach(keyed, (one) => decode(KeyedPersistentRequest, one)),
    }
  } catch (failure) {
    logWarning(TAG, `The stored requests cannot be read: ${asError(failure).message}`)
    return { requests: [], keyed: [] }
  }
}

const writeState = ({ requests, keyed }: State) =>
  encode(
    PersistentRequestsState,
    PersistentRequestsState({
      requests: requests.map((one) => encode(PersistentRequest, one)),
      keyed: keyed.map((one) => encode(KeyedPersistentRequest, one)),
    }),
  )

/** Sends what an earlier start couldn't get answered. An answer of any kind, also an error, takes the request out of the store. */
export function sendPersistentRequests(
  broker: { requestStored(request: Body): Promise<void> },
  store: { read(): Uint8Array | null; write(state: Uint8Array): void },
): void {
  const state = readState(store.read())
  const send = (request: Body, done: () => void) => {
    // The State has to change before it is encoded, or the finished request would be stored again.
    const finished = () => {
      done()
      store.write(writeState(state))
    }
    broker.requestStored(request).then(finished, finished)
  }
  for (const request of [...state.requests]) {
    send(request, () => {
      // Compared by identity: two stored requests with equal contents are separate objects, and
      // each leaves only with its own answer.
      state.requests = state.requests.filter((other) => other !== request)
    })
  }
  for (const entry of [...state.keyed]) {
    if (!entry.request) continue
    send(entry.request, () => {
      // The entry is replaced only while the key still has the time that was sent. With key 'a' at
      // time 5, the answer leaves { key: 'a', time: 5 } without a request, which the loop skips at
      // the next start.
      const known = state.keyed.find(({ key }) => key === entry.key)
      if (known?.time !== entry.time) return
      state.keyed = [...state.keyed.filter((other) => other !== known), KeyedPersistentRequest({ key: entry.key, time: entry.time })]
    })
  }
}
