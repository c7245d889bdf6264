import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { UiPeer } from '../../app/peers/peer'
import { Button } from '../kit/components/Button'
import { cx } from '../kit/components/cx'
import { CommentIcon } from '../kit/icons'
import { WAIT } from '../kit/page/hands'
import { useUnseenTalk } from './outline/unseen'

/**
 * Leads to the unread comments that the list of conversations counts, one item after the other: among hundreds of items nobody would find
 * them.
 */
export function UnreadComments({
  peer,
  items,
  open,
  isInRow,
}: {
  peer: UiPeer
  items: readonly { rid: string }[]
  open: (rid: string) => void
  /** It stands in a row of buttons that has room for it. */
  isInRow?: boolean
}) {
  const intl = useIntl()
  const talk = useUnseenTalk(peer.key)
  const known = talk.length > 0 ? new Set(items.map(({ rid }) => rid)) : null
  const unread = talk.filter(({ item }) => known?.has(item))
  const [openedAt] = useState(() => performance.now())
  const [isShown, setShown] = useState(false)
  const [hasRoom, setRoom] = useState(false)
  if (isShown !== unread.length > 0) {
    setShown(!isShown)
    // What comes later takes no room: somebody may be about to press what stands below. It hangs from the header then.
    setRoom(performance.now() - openedAt < WAIT.look)
  }
  if (unread.length === 0) return null
  const button = (
    <Button
      variant="contained"
      size="small"
      startIcon={<CommentIcon className="w-5" />}
      className={cx('h-fit shrink-0', !isInRow && 'shadow-3', !isInRow && (hasRoom ? 'mt-1.5' : 'rounded-t-none'))}
      onPress={() => open(unread[0]!.item)}
      data-testid="unread-comments"
    >
      {intl.formatMessage({ id: 'message.unreadCount' }, { count: unread.length })}
    </Button>
  )
  if (isInRow) return button
  return <div className={cx('relative z-1 flex shrink-0 justify-center', hasRoom ? 'pb-1.5' : 'h-0')}>{button}</div>
}
