/*
 * Follows the messages under one parent and shows the photos, videos and animations among them as
 * a grid. The binding fills one map keyed by `rid`, either with a whole list or by merging changed
 * parts into one message, and rendering sorts and filters that map. When the peer or the parent
 * changes, the old binding is released before the next one is made.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { MessagesDB } from '../../../app/messages/database'
import type { UiMessage } from '../../../app/messages/message'
import type { UiPeer } from '../../../app/peers/peer'
import { FormMediaGrid, type MediaItem } from './media'

/** Pictures and videos of an item's discussion, the latest first; `empty` where there are none. */
export function ThreadMedia({ peer, parentId, empty }: { peer: UiPeer; parentId: string; empty: ReactNode }) {
  const [messages, setMessages] = useState<ReadonlyMap<string, UiMessage> | null>(null)
  useEffect(() => {
    const binding = MessagesDB(peer.key).bindMessages({
      parentId,
      setMessages: (list) => setMessages(new Map(list.map((message) => [message.rid, message]))),
      setSingleMessage: (id, parts) => setMessages((held) => new Map(held).set(id, { ...held?.get(id), ...parts } as UiMessage)),
    })
    return () => binding.unbind()
  }, [peer.key, parentId])
  // Null means that no list has arrived yet, so `empty` isn't shown too early.
  if (!messages) return null
  const items = [...messages.values()]
    .sort((a, b) => b.sortDate - a.sortDate)
    .flatMap(({ rid, content }): MediaItem[] => {
      if (content.content !== 'photo' && content.content !== 'video' && content.content !== 'animation') return []
      return [{ id: rid, name: content.fileName, type: content.content === 'video' ? 'video' : 'photo', source: content.fileUrl }]
    })
  if (items.length === 0) return empty
  return (
    <div className="min-h-0 flex-1 overflow-y-auto px-6 py-5">
      <FormMediaGrid items={items} />
    </div>
  )
}
