/*
 * Shows the drawer with a card of the current user above the entries that lead elsewhere. Which
 * entries appear depends on the brand's values and on the groups the user belongs to. Most of them
 * go through one helper that reports the event, closes the drawer and then acts. The night switch
 * and the links to outside pages don't use it, so they leave the drawer open.
 */
import { useContext, useMemo } from 'react'
import { useIntl } from 'react-intl'
import { useNavigate } from 'react-router'
import { Api } from '../../../api'
import { APP_VERSION, getWhitebrandValues } from '../../../app/brand'
import { toggleNightMode, UiStore } from '../../../app/frame/ui'
import { openLink } from '../../../app/host'
import { type ModalKey, openModal } from '../../../app/modals'
import { useCurrentUser } from '../../../app/peers/live'
import { reportScreenView } from '../../../app/start/metrics'
import { useSelected } from '../../../app/state'
import { localizeDigits } from '../../../app/texts'
import { Avatar } from '../../kit/components/Avatar'
import { Drawer } from '../../kit/components/Drawer'
import { Typography } from '../../kit/components/Typography'
import { getVerifiedInfo } from '../../kit/hooks/entities'
import { LayerAround } from '../../kit/hooks/layers'
import { SuccessIcon } from '../../kit/icons'
import { cutOff } from '../../kit/text/cut-off'
import { EmojiText } from '../../kit/text/EmojiText'
import { openPersonalAssistant } from './assistant'
import { DrawerEntry } from './DrawerEntry'
import { WalletEntries } from './WalletEntries'

/** The own account and what belongs to the program as a whole. */
export function MainDrawer({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  const intl = useIntl()
  return (
    <Drawer isOpen={isOpen} onClose={onClose} aria-label={intl.formatMessage({ id: 'more' })} className="w-[19rem]">
      <div data-testid="drawer" className="flex min-h-full flex-col">
        <UserCard />
        <Entries onClose={onClose} />
      </div>
    </Drawer>
  )
}

/**
 * Without a current user only the card is left out; the entries beside it are still drawn.
 */
function UserCard() {
  const user = useCurrentUser()
  if (!user) return null
  // Only the first number is shown. An empty list gives undefined, and the line below the name is
  // then omitted. The plus sign is added at display, and that line is set left to right so that it
  // stays in front of the digits in Persian and Arabic too.
  const phone = user.phones[0]?.number
  return (
    <div className="flex shrink-0 flex-col gap-3 border-dividerBorder border-b bg-background-backgroundLight px-5 pt-6 pb-4">
      <Avatar src={user.avatar} name={user.completeName} placeholder={user.placeholder} size="lg" />
      <span className="flex min-w-0 flex-col">
        <Typography variant="subtitle2" component="span" fontWeight="medium" className="flex items-center gap-1">
          <bdi className={cutOff(user.completeName)}>
            <EmojiText text={user.completeName} />
          </bdi>
          {getVerifiedInfo(user).showTick && <SuccessIcon color="primary" className="w-4.5" />}
        </Typography>
        {phone && (
          <Typography variant="body3" component="span" color="textSecondary" className="rtl:text-end" dir="ltr">
            {localizeDigits(`+${phone}`)}
          </Typography>
        )}
      </span>
    </div>
  )
}

/**
 * Builds the rows from the brand's values and gives each its action. The handlers are made by the
 * small helpers below, so a new row normally needs only and() or dialog() and, where a brand may
 * switch it off, isOn().
 */
function Entries({ onClose }: { onClose: () => void }) {
  const intl = useIntl()
  const navigate = useNavigate()
  // The layer that the drawer itself forms, needed only by the night switch, which changes its
  // address. It may be absent, hence the check there.
  const drawer = useContext(LayerAround)
  const isNight = useSelected(UiStore, (state) => state.isNightModeEnabled)
  const { features, helpUrl, botUserName, isWhitebrand, homepage, hasWallet } = getWhitebrandValues()
  // Worked out once, when this component mounts. Joining or leaving a group of this type shows
  // only after the next mount.
  const hasOrgans = useMemo(() => Api.getGroupsByType('organ').some(({ isMember }) => isMember), [])
  const text = (id: string) => intl.formatMessage({ id }).trim()
  // The brand lists what is disabled, so an item that the list doesn't name is shown. Help and the
  // assistant also need their address or user name, and stay hidden without it even when they are
  // enabled.
  const isOn = (item: (typeof features.disabledDrawerItems)[number]) => !features.disabledDrawerItems.includes(item)
  // Returns a click handler and runs nothing itself. The drawer is told to close before the action
  // starts, so a dialog or page is opened after it and not beneath it. For contacts the order is
  // reportScreenView('contacts'), onClose(), openModal('contacts'). Without an event nothing is
  // reported here, as for the regulation and privacy entries.
  const and = (act: () => void, event?: string) => () => {
    if (event) reportScreenView(event)
    onClose()
    act()
  }
  // The intersection admits just these five keys, and only as long as they are modal keys too.
  // Each is opened with its key alone.
  const dialog = (key: ModalKey & ('contacts' | 'settings' | 'regulation' | 'privacy' | 'aboutUs'), event?: string) =>
    and(() => openModal(key), event)

  // Goes without and(), because that would close the drawer. The navigation comes first, so that
  // the address then given to the drawer's layer is read after the move; with the old one the
  // layer would count as opened over the last conversation.
  const switchNightMode = () => {
    void navigate('/im')
    // Another conversation closes what was opened over the last one. The drawer stays, to show how it looks now.
    if (drawer) drawer.address = location.href
    // isNight is still the value from this render, before the switch. If it is true, the event is
    // night_mode_disabled and toggleNightMode receives false.
    reportScreenView(isNight ? 'night_mode_disabled' : 'night_mode_enabled')
    toggleNightMode(!isNight)
  }

  return (
    <>
      {hasWallet && <WalletEntries onClose={onClose} />}
      <div className="border-dividerBorder border-b py-2">
        {hasOrgans && (
          <DrawerEntry icon="Organisation" onClick={and(() => void navigate('/im?category=organ'))}>
            {text('menu.organs')}
          </DrawerEntry>
        )}
        <DrawerEntry icon="SavedMessages" onClick={and(() => void navigate(`/im/u${Api.getUid()}`), 'saved_messages')}>
          {text('menu.savedMessages')}
        </DrawerEntry>
        <DrawerEntry icon="Contact" onClick={dialog('contacts', 'contacts')}>
          {text('menu.contacts')}
        </DrawerEntry>
        <DrawerEntry icon="Settings" testId="settings" onClick={dialog('settings', 'settings')}>
          {text('menu.preferences')}
        </DrawerEntry>
      </div>
      {isOn('NIGHT_MODE') && (
        <div className="border-dividerBorder border-b py-2">
          <DrawerEntry icon="Night" testId="drawer-toggle-nightMode" onClick={switchNightMode} isChecked={isNight}>
            {text('nightMode')}
          </DrawerEntry>
        </div>
      )}
      <div className="py-2">
        {isOn('HELP') && helpUrl && (
          <DrawerEntry
            icon="Help"
            onClick={() => {
              // Reports by itself since it doesn't go through and(): the link opens while the
              // drawer stays as it is.
              reportScreenView('help')
              openLink(helpUrl)
            }}
          >
            {text('menu.helpAndFeedback')}
          </DrawerEntry>
        )}
        {isOn('REGULATION') && (
          <DrawerEntry icon="Document" onClick={dialog('regulation')}>
            {text('menu.regulation')}
          </DrawerEntry>
        )}
        {isOn('PRIVACY') && (
          <DrawerEntry icon="Lock" onClick={dialog('privacy')}>
            {text('menu.privacy')}
          </DrawerEntry>
        )}
        {isOn('ABOUT') && (
          <DrawerEntry icon="About" onClick={dialog('aboutUs', 'about')}>
            {text('modals.about.title')}
          </DrawerEntry>
        )}
        {isOn('ASSISTANT') && botUserName && (
          <DrawerEntry icon="Chat" onClick={and(() => void openPersonalAssistant(botUserName, navigate))}>
            {text('menu.personalAssistant')}
          </DrawerEntry>
        )}
      </div>
      <footer dir="ltr" className="mt-auto flex flex-col items-center gap-1 px-5 py-4 text-typo-secondary text-xs">
        {!isWhitebrand && homepage && (
          <button type="button" className="hover:text-primary" onClick={() => openLink(homepage)}>
            {homepage.replace('https://', '')}
          </button>
        )}
        Ver {APP_VERSION}
      </footer>
    </>
  )
}
