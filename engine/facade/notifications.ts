import { asRead } from '../../api/direction'
import type { Notification as PendingGroup } from '../model/notification'
import { type Peer, uniqueId } from '../model/peer'
import type { Modules } from '../modules/container/modules'
import type { NotificationHost } from '../modules/notifications/notifications-module'
import type { PendingNotification } from '../modules/notifications/pending-notification'
import { asError, logWarning } from '../runtime/log'
import type { Texts } from './text'

export interface ShownNotification {
  readonly id: string
  readonly title: string
  readonly text: string
  readonly isSilent: boolean
  /** Draws the eye and is heard, though another one of the same conversation may stand there still. */
  readonly isNews: boolean
  /** The conversation that a press opens. */
  readonly peer: Peer
}

/** Where a page shows notifications of the system. */
export interface SystemNotifications {
  /** Somebody looks at the window: what arrives is seen there, if the list of conversations is. */
  isWatched(): boolean
  show(one: ShownNotification): void
  /** Without an id all of them, also those that an earlier page has left. */
  withdraw(id?: string): void
}

/** Groups are heard once in so many milliseconds, however much is said there. */
const GROUPS_RING_EVERY = 10_000

/** What somebody did begins with his name, and systems take a text's direction from its first letter: a Latin name would turn a Persian sentence. */
const inDirection = (language: string, text: string): string => `${language === 'fa' || language === 'ar' ? '\u200f' : '\u200e'}${text}`

/** Whether one of these comments is for the own user. */
type ConcernsMe = (peer: Peer, rids: readonly bigint[]) => Promise<boolean>

/** New messages for people who look elsewhere: one notification a conversation, with its newest message. */
export function notificationHost(
  system: SystemNotifications,
  modules: () => Modules,
  texts: () => Texts,
  concernsMe: ConcernsMe = async () => false,
): NotificationHost {
  const textOf = ({ peer, groupType, messages }: PendingGroup<PendingNotification>): string => {
    const newest = messages.at(-1)
    const { settings, groups } = modules()
    const isHidden = peer.peerType === 'GROUP' && groups.get(peer.peerId)?.isNotificationTextHidden
    if (!newest || isHidden || !settings.isShowNotificationsTextEnabled()) return ''
    const { senderUid, senderName, summary } = newest
    const text = texts().formatContentText(senderUid, summary.contentType, summary.text, summary.relatedUid, groupType) ?? ''
    if (text && summary.contentType.startsWith('SERVICE')) return inDirection(texts().languageCode, text)
    // What has no line in lists, such as an item of another program, has at least its sender.
    return peer.peerType === 'GROUP' && groupType !== 'CHANNEL' ? [senderName, text].filter(Boolean).join(': ') : text
  }

  let rangAt = Number.NEGATIVE_INFINITY
  /** The last of each conversation that nobody has read yet. */
  const unread = new Map<bigint, PendingGroup<PendingNotification>>()

  /** Somebody looks at the conversation, or at its number in the list. */
  const isInSight = (peer: Peer): boolean => {
    const { messages, notifications } = modules()
    return system.isWatched() && (notifications.isListShown || messages.isLookedAt(peer))
  }

  /** Gives whether it could be heard. */
  const tell = (one: PendingGroup<PendingNotification>, isUpdate: boolean, isForMe: boolean): boolean => {
    if (isInSight(one.peer) || (system.isWatched() && !isForMe)) return false
    const { settings, surroundings } = modules()
    const now = surroundings.clock.steady()
    const title = one.groupName || one.senderName || texts().getAppName()
    const isNews = !isUpdate && (now - rangAt >= GROUPS_RING_EVERY || isForMe)
    if (isNews && !isForMe) rangAt = now
    const isSilent = !isNews || !settings.isSoundEffectsEnabled()
    system.show({ id: `${uniqueId(one.peer)}`, title, text: asRead(textOf(one)), isSilent, isNews, peer: one.peer })
    return isNews
  }

  /** For whom a comment is the interface knows, which keeps all items. Until it has answered, this is like any other talk in a group. */
  const ask = async ({ peer, messages }: PendingGroup<PendingNotification>): Promise<void> => {
    const comments = messages.flatMap(({ isNew, isComment, rid }) => (isNew && isComment ? rid : []))
    if (comments.length === 0 || !(await concernsMe(peer, comments))) return
    const now = unread.get(uniqueId(peer))
    // It may have been read or taken back.
    if (now?.messages.some(({ rid }) => comments.includes(rid))) tell(now, false, true)
  }

  return {
    show(all, isUpdate) {
      for (const one of all) {
        unread.set(uniqueId(one.peer), one)
        const isForMe = one.messages.some((message) => message.isNew && message.isForMe)
        if (tell(one, isUpdate, isForMe) || isUpdate || isForMe || isInSight(one.peer)) continue
        ask(one).catch((failure) => logWarning('Notifications', `For whom a comment is can't be read: ${asError(failure).message}`))
      }
    },
    hide(peer) {
      unread.delete(uniqueId(peer))
      system.withdraw(`${uniqueId(peer)}`)
    },
  }
}

const addressOf = ({ peerType, peerId }: Peer) => `#/im/${peerType === 'GROUP' ? 'g' : 'u'}${peerId}`

/**
 * Nothing where the page may not show any. Phones with Android take them from a service worker alone; those outlive the page, and the worker
 * hears the press on them. Pages without a worker show their own.
 */
export function pageNotifications(): SystemNotifications | undefined {
  if (typeof Notification === 'undefined') return undefined
  const { serviceWorker } = navigator
  const own = new Map<string, Notification>()
  let last = Promise.resolve()
  /** One after the other: none is withdrawn before it shows. */
  const inTurn = (work: (worker: ServiceWorkerRegistration | null) => unknown) => {
    last = last
      .then(async () => {
        const registration = await serviceWorker?.getRegistration()
        await work(registration?.active ? registration : null)
      })
      .catch((error) => logWarning('Notifications', String(error)))
  }
  return {
    isWatched: () => document.visibilityState === 'visible' && document.hasFocus(),
    show({ id, title, text, isSilent, isNews, peer }) {
      if (Notification.permission !== 'granted') return
      const data = addressOf(peer)
      // Without `renotify`, which the types lack, a second message would take the place of the first one unseen and unheard.
      const options = { body: text, tag: id, icon: 'pictures/icon-192.png', silent: isSilent, renotify: isNews, data }
      inTurn((worker) => {
        if (worker) return worker.showNotification(title, options)
        const notification = new Notification(title, options)
        notification.onclick = () => {
          window.focus()
          notification.close()
          location.hash = data
        }
        own.set(id, notification)
      })
    },
    withdraw(id) {
      inTurn(async (worker) => {
        const standing = [...((await worker?.getNotifications(id === undefined ? {} : { tag: id })) ?? []), ...own.values()]
        for (const one of standing) if (id === undefined || one.tag === id) one.close()
        if (id === undefined) own.clear()
        else own.delete(id)
      })
    },
  }
}

/** Asks once, with a click of the person's own: browsers turn down what pages ask by themselves. */
export function askToNotify(page: EventTarget): void {
  if (typeof Notification === 'undefined' || Notification.permission !== 'default') return
  page.addEventListener('click', () => void Notification.requestPermission(), { once: true })
}
