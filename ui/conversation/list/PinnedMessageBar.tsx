import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { parseJson } from '../../../api/exact-json'
import type { UiContent } from '../../../app/messages/content'
import type { UiMessage } from '../../../app/messages/message'
import { ask } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { request } from '../../../app/own-requests'
import { setting } from '../../../app/peers/group'
import type { UiPeer } from '../../../app/peers/peer'
import { IconButton } from '../../kit/components/IconButton'
import { Skeleton } from '../../kit/components/Skeleton'
import { CloseIcon, PinIcon } from '../../kit/icons'
import { WrittenLine } from '../../kit/text/EmojiText'
import { KindPicture } from '../content/KindPicture'
import { summarizePinned } from '../content/summary'

interface Pinned {
  rid: string
  date: string
}

/** What a group's setting names; nothing for a value that can't be read. */
function pinnedIn(group: JsGroup | null): Pinned | null {
  const json = setting(group, 'meta-pinned-message')
  if (!json) return null
  try {
    const { rid, date } = parseJson(json) as Record<string, unknown>
    return rid && date ? { rid: String(rid), date: String(date) } : null
  } catch (error) {
    console.warn('The pinned message can not be read', error)
    return null
  }
}

const closedKey = (peer: UiPeer) => `meta-closed-pinned-message_${Api.getUniqueIdFromPeer(peer)}`

// Apart from the bar: what is remembered of a query would hold on to all that the bar knows, down to the rows of the list.
const usePinned = (peer: UiPeer, pinned: Pinned | null, enabled: boolean) =>
  useQuery({
    queryKey: ['pinned message', peer.key, pinned?.rid],
    queryFn: () => Api.loadPinnedMessage(peer, pinned!.rid, pinned!.date),
    enabled,
    // It may have been changed or deleted since.
    staleTime: 0,
  })

/** The message that a group keeps in view. A press leads to it. */
export function PinnedMessageBar({
  peer,
  group,
  messages,
  onOpen,
}: {
  peer: UiPeer
  group: JsGroup | null
  /** Those at hand: they are up to date. */
  messages: readonly UiMessage[]
  onOpen: (rid: string) => void
}) {
  const intl = useIntl()
  const pinned = pinnedIn(group)
  const [closed, setClosed] = useState(() => Api.preferencesGetLong(closedKey(peer)))
  // Taken down for everybody, it may be pinned again; what a member closed stays closed.
  if (!pinned && closed !== Api.preferencesGetLong(closedKey(peer))) setClosed(Api.preferencesGetLong(closedKey(peer)))
  const isShown = pinned !== null && pinned.rid !== closed
  const atHand = isShown ? messages.find(({ rid }) => rid === pinned.rid) : undefined
  const loaded = usePinned(peer, pinned, isShown && !atHand)
  // One that was deleted is looked for again at each opening; until it is found there is nothing to show.
  if (!isShown || (!atHand && !loaded.data && loaded.errorUpdateCount > 0)) return null
  const message = atHand ?? loaded.data

  const text = (id: string) => intl.formatMessage({ id })
  // The engine's contents have the members that a summary reads.
  const content = (message?.content ?? null) as UiContent | null
  const close = () => {
    // Another one may have been pinned while the question stood there.
    if (pinnedIn(Api.getGroup(peer.id))?.rid !== pinned.rid) return
    setClosed(pinned.rid)
    if (!group?.canEditAdmins) return Api.preferencesPutLong(closedKey(peer), pinned.rid)
    // Administrators take it down for everybody.
    request('unpinMessage', [peer]).catch((error) => {
      console.error('The message stays pinned', error)
      setClosed('')
      tell('message.notSent')
    })
  }
  return (
    <div
      data-testid="pinned-bar"
      className="relative z-10 flex h-13 shrink-0 items-center gap-1 border-dividerBorder border-b bg-background-backgroundPaper pe-1"
    >
      <button type="button" onClick={() => onOpen(pinned.rid)} className="flex h-full min-w-0 flex-1 items-center gap-3 ps-4 text-start">
        <PinIcon color="primary" className="w-5" />
        <span className="h-9 w-0.5 shrink-0 rounded-full bg-primary" />
        {content && <KindPicture content={content} />}
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium text-[0.8125rem] text-primary leading-[1.125rem]">
            {text('messageItem.pinnedMessage')}
          </span>
          <span
            dir={message && 'auto'}
            className="block truncate page-side text-[0.8125rem] text-typo-secondary leading-[1.125rem] [--emoji-height:1rem] [--emoji-width:1rem]"
          >
            {message ? (
              <WrittenLine text={content ? summarizePinned(content, text) : text('deletedMessage')} />
            ) : (
              <Skeleton className="mt-1 h-2.5 w-40" />
            )}
          </span>
        </span>
      </button>
      <IconButton
        aria-label={text('button.close')}
        tooltip={false}
        color="secondary"
        onPress={async () =>
          (await ask('modals.confirm.unpinMessage', {
            what: content ? summarizePinned(content, text) : '',
            effects: [['forAllMembers', group?.canEditAdmins ? 1 : 0]],
          })) && close()
        }
      >
        <CloseIcon className="w-5" />
      </IconButton>
    </div>
  )
}
