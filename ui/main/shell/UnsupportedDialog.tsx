import { useLayoutEffect } from 'react'
import { useIntl } from 'react-intl'
import { useLocation, useParams } from 'react-router'
import { selectDialogPeer } from '../../../app/chat/conversation'
import { getConversation } from '../../../app/chat/dialogs'
import { peerFromKey } from '../../../app/peers/peer'
import { parentPath } from '../../../app/peers/routes'
import { AppBar } from '../../kit/components/AppBar'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { IconButton } from '../../kit/components/IconButton'
import { useBreakpoint } from '../../kit/hooks/layout'
import { useNavigateKeepSearch } from '../../kit/hooks/router'
import { ArrowBackIcon, UnsupportedContentIcon } from '../../kit/icons'

/** A kind of group that this program cannot show. Its messages still count as read. */
export function UnsupportedDialog() {
  const intl = useIntl()
  const { id } = useParams()
  const { pathname } = useLocation()
  const go = useNavigateKeepSearch()
  const isNarrow = ['mobile', 'tablet'].includes(useBreakpoint())
  // Before the next page chooses its own conversation, or this would let go of that.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another conversation is opened anew
  useLayoutEffect(() => {
    const peer = peerFromKey(id)
    if (!peer || !getConversation(peer.key)) return go('/im', { replace: true })
    selectDialogPeer(peer)
    return () => selectDialogPeer(null)
  }, [id])
  return (
    <div className="flex h-full flex-col">
      {isNarrow && (
        <AppBar position="relative" elevation={0} className="h-(--toolbar-height) shrink-0 px-2">
          <IconButton aria-label={intl.formatMessage({ id: 'button.back' })} onPress={() => go(parentPath(pathname))}>
            <ArrowBackIcon />
          </IconButton>
        </AppBar>
      )}
      <EmptyScreen
        picture={<UnsupportedContentIcon className="w-16 opacity-60" />}
        text={intl.formatMessage({ id: 'sidebar.recents.unsupported.sorrow' }, { br: <br /> })}
      />
    </div>
  )
}
