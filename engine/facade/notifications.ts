import type { Notification as PendingGroup } from '../model/notification'
import { type Peer, uniqueId } from '../model/peer'
import type { Modules } from '../modules/container/modules'
import type { NotificationHost } from '../modules/notifications/notifications-module'
import type { PendingNotification } from '../modules/notifications/pending-notification'
import type { Texts } from './text'

export interface ShownNotification {
  readonly id: string
  readonly title: string
  readonly text: string
  readonly isSilent: boolean
  /** Says something that wasn't said before, though another one of the same conversation may stand there still. */
  readonly isNews: boolean
  readonly onClick: () => void
}

/** Where a page shows notifications of the system. */
export interface SystemNotifications {
  /** Somebody looks at the window: what arrives is seen there. */
  isWatched(): boolean
  show(one: ShownNotification): void
  withdraw(id: string): void
  openConversation(peer: Peer): void
}

/** New messages for people who look elsewhere: one notification a conversation, with its newest message. */
export function notificationHost(system: SystemNotifications, modules: () => Modules, texts: () => Texts): NotificationHost {
  const shown = new Set<string>()

  const textOf = ({ peer, groupType, messages }: PendingGroup<PendingNotification>): string => {
    const newest = messages.at(-1)
    const { settings, groups } = modules()
    const isHidden = peer.peerType === 'GROUP' && groups.get(peer.peerId)?.isNotificationTextHidden
    if (!newest || isHidden || !settings.isShowNotificationsTextEnabled()) return ''
    const { senderUid, senderName, summary } = newest
    const text = texts().formatContentText(senderUid, summary.contentType, summary.text, summary.relatedUid, groupType) ?? ''
    const namesSender = peer.peerType === 'GROUP' && groupType !== 'CHANNEL' && senderName && !summary.contentType.startsWith('SERVICE')
    return namesSender ? `${senderName}: ${text}` : text
  }

  return {
    show(notifications, isUpdate) {
      if (system.isWatched()) return
      const isSilent = isUpdate || !modules().settings.isSoundEffectsEnabled()
      for (const one of notifications) {
        const id = `${uniqueId(one.peer)}`
        shown.add(id)
        const title = one.groupName || one.senderName || texts().getAppName()
        system.show({ id, title, text: textOf(one), isSilent, isNews: !isUpdate, onClick: () => system.openConversation(one.peer) })
      }
    },
    hide(peer) {
      for (const id of peer ? [`${uniqueId(peer)}`] : shown) {
        if (shown.delete(id)) system.withdraw(id)
      }
    },
  }
}

/** Nothing where the page may not show any. */
export function pageNotifications(): SystemNotifications | undefined {
  if (typeof Notification === 'undefined') return undefined
  const open = new Map<string, Notification>()
  return {
    isWatched: () => document.visibilityState === 'visible' && document.hasFocus(),
    show({ id, title, text, isSilent, isNews, onClick }) {
      if (Notification.permission !== 'granted') return
      // Without `renotify`, which the types lack, a second message would take the place of the first one unseen and unheard.
      const options = { body: text, tag: id, icon: 'pictures/icon-192.png', silent: isSilent, renotify: isNews }
      const notification = new Notification(title, options)
      notification.onclick = () => {
        window.focus()
        notification.close()
        onClick()
      }
      open.set(id, notification)
    },
    withdraw(id) {
      open.get(id)?.close()
      open.delete(id)
    },
    openConversation({ peerType, peerId }) {
      location.hash = `#/im/${peerType === 'GROUP' ? 'g' : 'u'}${peerId}`
    },
  }
}

/** Asks once, with a click of the person's own: browsers turn down what pages ask by themselves. */
export function askToNotify(page: EventTarget): void {
  if (typeof Notification === 'undefined' || Notification.permission !== 'default') return
  page.addEventListener('click', () => void Notification.requestPermission(), { once: true })
}
