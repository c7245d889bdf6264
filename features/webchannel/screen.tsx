/*
 * Draws a web channel: the page at its address in a frame, or an empty screen where administrators
 * get a button for setting one. The address read from the group goes both to the bridge, which
 * answers the page's messages, and to the frame, where the query of the program's own address is
 * added. Those who are not members also get a bar for joining. The default export hands the view
 * and its commands to the conversation page.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { useLocation } from 'react-router'
import { Api } from '../../api'
import { checkOnline } from '../../app/failures'
import { join } from '../../app/frame/join'
import { UiStore } from '../../app/frame/ui'
import { openModal } from '../../app/modals'
import { useSelected } from '../../app/state'
import type { FeatureScreen, FeatureViewProps } from '../../ui/conversation/page/feature-screen'
import { Fullscreen, fullscreenCommand, leaveFullscreen, useFullscreen } from '../../ui/elements/Fullscreen'
import { useSaving } from '../../ui/elements/use-saving'
import { Button } from '../../ui/kit/components/Button'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { IconButton } from '../../ui/kit/components/IconButton'
import { Spinner } from '../../ui/kit/components/Spinner'
import { useBreakpoint } from '../../ui/kit/hooks/layout'
import { useNavigateKeepSearch } from '../../ui/kit/hooks/router'
import { CornersIcon, LinkIcon, WebChannelIcon } from '../../ui/kit/icons'
import { addressOf, addressWith } from './address'
import { useWebChannelBridge } from './bridge'

/** A page of the organisation's choosing, in place of messages. */
function WebChannelView({ group, isAdmin }: FeatureViewProps) {
  const intl = useIntl()
  const { search } = useLocation()
  const go = useNavigateKeepSearch()
  const isNight = useSelected(UiStore, (state) => state.isNightModeEnabled)
  const isFullscreen = useFullscreen(group.id)
  // Null also stands for a stored address that fails the check in addressOf, so such a channel
  // shows the empty screen and never loads the frame.
  const address = addressOf(group)
  // The bridge takes the address without the added query, since it compares origins and a query
  // can't change those. The hook has to run on every render, even with null, and then listens to
  // nothing.
  useWebChannelBridge(address, {
    gid: group.id,
    isNight,
    // The bridge drops further requests of the page until this promise settles and a pause has
    // passed, so the promise must last as long as the person is deciding.
    openGroup: (name) => join(name, go),
  })
  return (
    <Fullscreen gid={group.id} className="bg-background-backgroundPaper">
      {address ? (
        // Whoever has joined is told to a page only when it asks, as it does when it loads.
        <Page key={`${address} ${group.isMember}`} address={addressWith(address, search)} />
      ) : (
        <EmptyScreen
          picture={<WebChannelIcon className="w-20 opacity-60" />}
          text={intl.formatMessage({ id: 'webChannel.noPage' })}
          action={
            isAdmin && (
              <Button
                variant="contained"
                startIcon={<LinkIcon className="w-5" />}
                onPress={() => openModal('webChannelConfig', { gid: group.id })}
                data-testid="web-channel-set-url"
              >
                {intl.formatMessage({ id: 'webChannel.setUrl' })}
              </Button>
            )
          }
        />
      )}
      {isFullscreen && (
        // Keys that are pressed inside the page don't arrive here.
        <IconButton
          aria-label={intl.formatMessage({ id: 'button.close' })}
          color="secondary"
          onPress={leaveFullscreen}
          className="fixed end-4 bottom-4 z-50 bg-background-backgroundPaper shadow-4"
        >
          <CornersIcon />
        </IconButton>
      )}
      {!group.isMember && <WebChannelJoinBar gid={group.id} />}
    </Fullscreen>
  )
}

function Page({ address }: { address: string }) {
  // A new key on Page, from another address or a change of membership, starts this at false again,
  // and the spinner covers the frame until it loads.
  const [isLoaded, setLoaded] = useState(false)
  return (
    <div className="relative min-h-0 flex-1">
      <iframe
        // Another address in the same frame would be one more step on the way back.
        key={address}
        title="web-channel"
        src={address}
        // Everything that pages do, but taking the place of the program around them.
        sandbox="allow-scripts allow-same-origin allow-forms allow-popups allow-popups-to-escape-sandbox allow-modals allow-downloads allow-storage-access-by-user-activation"
        allowFullScreen
        onLoad={() => setLoaded(true)}
        className="size-full border-0 bg-white"
      />
      {!isLoaded && (
        <div className="pointer-events-none absolute inset-0 flex items-center justify-center text-primary">
          <Spinner className="size-8 border-3" />
        </div>
      )}
    </div>
  )
}

function WebChannelJoinBar({ gid }: { gid: number }) {
  const intl = useIntl()
  // Joining needs no step of its own afterwards: once group.isMember is true the bar is no longer
  // drawn, and the same change gives Page a new key, which loads the page again.
  const { isBusy, save } = useSaving(() => {}, 'common.simpleError')
  return (
    <Button
      fullWidth
      size="large"
      rounded="0"
      isBusy={isBusy}
      onPress={() => checkOnline() && void save(() => Api.joinGroup(gid))}
      data-testid="web-channel-join"
      className="min-h-14 shrink-0 border-dividerBorder border-t bg-background-backgroundPaper font-bold"
    >
      {intl.formatMessage({ id: 'webChannel.join' })}
    </Button>
  )
}

export default {
  View: WebChannelView,
  useCommands({ group }) {
    const isFullscreen = useFullscreen(group.id)
    const isNarrow = ['mobile', 'tablet'].includes(useBreakpoint())
    // On mobile and tablet widths the list holds false in place of the command.
    return [!isNarrow && fullscreenCommand(group.id, isFullscreen)]
  },
  useInfoCommands: ({ group, isAdmin }) => [
    isAdmin && {
      textId: 'modals.dialogInfo.group.webchannel.editUrl',
      icon: 'Link',
      testId: 'web-channel-edit-url',
      // The same dialog as behind the button of the empty screen; from here an address that is
      // already set can be changed.
      run: () => openModal('webChannelConfig', { gid: group.id }),
    },
  ],
} satisfies FeatureScreen
