import { GroupOnline, UserLastSeen, UserOnline } from '../engine/schema/updates'
import { devicesOf, sendOut, tellWeakly } from './changes'
import { findUser } from './people'
import type { Service } from './service'
import type { Session } from './sessions'

/** Who is online, and who wants to know. Nothing of it outlives the process but the last visit. */
export class Presence {
  /** For every user the devices that are online, and until when they count as such. */
  private readonly online = new Map<number, Map<number, number>>()
  private readonly watchers = { user: new Map<number, Set<Session>>(), group: new Map<number, Set<Session>>() }
  private lastDate = 0

  constructor(private readonly service: () => Service) {}

  isOnline(user: number): boolean {
    return (this.online.get(user)?.size ?? 0) > 0
  }

  set(user: number, login: number, until: number | undefined): void {
    const was = this.isOnline(user)
    const devices = this.online.get(user) ?? new Map<number, number>()
    this.online.set(user, devices)
    if (until === undefined) devices.delete(login)
    else devices.set(login, until)
    if (until === undefined && was) this.noteVisit(user)
    // Said again at every repeat: clients take silence for absence.
    if (was || this.isOnline(user)) this.tellAbout(user, this.watching('user', user))
    if (was !== this.isOnline(user)) this.tellGroups(user)
  }

  /** Where this can't be stored, the rest goes on. */
  private noteVisit(user: number): void {
    const { store, now } = this.service()
    try {
      store.run('UPDATE users SET last_seen = ? WHERE id = ?', now(), user)
    } catch (error) {
      console.error('Nobody learns when somebody was here last:', store.explain(error))
    }
  }

  watch(kind: 'user' | 'group', id: number, session: Session): void {
    const sessions = this.watchers[kind].get(id) ?? new Set()
    this.watchers[kind].set(id, sessions.add(session))
    if (kind === 'user') this.tellAbout(id, [session])
    else tellWeakly(this.service(), [session], GroupOnline({ groupId: id, count: this.countIn(id) }), this.nextDate())
  }

  unwatch(kind: 'user' | 'group', id: number, session: Session): void {
    this.watchers[kind].get(id)?.delete(session)
  }

  /** Somebody is told no more of another, or of a group. */
  hide(kind: 'user' | 'group', id: number, from: number): void {
    for (const session of devicesOf(this.service(), from)) this.unwatch(kind, id, session)
  }

  /** Ends the presence of devices that fell silent. */
  tick(): void {
    const now = this.service().now()
    const silent = [...this.online].flatMap(([user, devices]) =>
      [...devices].filter(([, until]) => until <= now).map(([login]) => ({ user, login })),
    )
    for (const { user, login } of silent) this.set(user, login, undefined)
    if (silent.length > 0) sendOut(this.service())
  }

  /** Clients drop what isn't newer than the last they heard. */
  private nextDate(): number {
    return (this.lastDate = Math.max(this.service().now(), this.lastDate + 1))
  }

  private watching(kind: 'user' | 'group', id: number): Session[] {
    const sessions = this.watchers[kind].get(id)
    if (!sessions) return []
    for (const session of sessions) if (!this.service().sessionsOf(session.authId).includes(session)) sessions.delete(session)
    return [...sessions]
  }

  private tellAbout(user: number, sessions: Session[]): void {
    const service = this.service()
    const seen = findUser(service, user)?.last_seen ?? 0
    if (this.isOnline(user)) tellWeakly(service, sessions, UserOnline({ uid: user }), this.nextDate())
    else if (seen > 0) {
      const update = UserLastSeen({ uid: user, date: Math.floor(seen / 1000), deviceType: 'GENERIC', deviceCategory: '' })
      tellWeakly(service, sessions, update, this.nextDate())
    }
  }

  private tellGroups(user: number): void {
    const groups = this.service().store.all<{ grp: number }>('SELECT grp FROM members WHERE user = ?', user)
    for (const { grp } of groups) this.tellGroup(grp)
  }

  /** Also when its members change. */
  tellGroup(group: number): void {
    const sessions = this.watching('group', group)
    if (sessions.length > 0)
      tellWeakly(this.service(), sessions, GroupOnline({ groupId: group, count: this.countIn(group) }), this.nextDate())
  }

  private countIn(group: number): number {
    return this.service()
      .store.all<{ user: number }>('SELECT user FROM members WHERE grp = ?', group)
      .filter(({ user }) => this.isOnline(user)).length
  }
}
