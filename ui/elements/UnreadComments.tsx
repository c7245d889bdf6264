import { useIntl } from 'react-intl'
import type { UiPeer } from '../../app/peers/peer'
import { Button } from '../kit/components/Button'
import { CommentIcon } from '../kit/icons'
import { useUnseenTalk } from './outline/unseen'

/**
 * Leads to the unread comments that the list of conversations counts, one item after the other: among hundreds of items nobody would find
 * them.
 */
export function UnreadComments({ peer, items, open }: { peer: UiPeer; items: readonly { rid: string }[]; open: (rid: string) => void }) {
  const intl = useIntl()
  const talk = useUnseenTalk(peer.key)
  if (talk.length === 0) return null
  const known = new Set(items.map(({ rid }) => rid))
  const unread = talk.filter(({ item }) => known.has(item))
  if (unread.length === 0) return null
  return (
    // It lies over the page and takes no room: somebody may be about to press what stands below.
    <div className="relative z-1 flex h-0 shrink-0 justify-center">
      <Button
        variant="contained"
        size="small"
        startIcon={<CommentIcon className="w-5" />}
        className="mt-1.5 h-fit shadow-3"
        onPress={() => open(unread[0]!.item)}
        data-testid="unread-comments"
      >
        {intl.formatMessage({ id: 'message.unreadCount' }, { count: unread.length })}
      </Button>
    </div>
  )
}
