import { useState } from 'react'
import { useIntl } from 'react-intl'
import { useLocation, useNavigate } from 'react-router'
import { getWhitebrandValues } from '../../../app/brand'
import { conversations, sumUnread } from '../../../app/chat/dialogs'
import { SidebarStore } from '../../../app/frame/sidebar'
import { openModal } from '../../../app/modals'
import { reportScreenView } from '../../../app/start/metrics'
import { useSelected } from '../../../app/state'
import { CountBadge } from '../../kit/components/CountBadge'
import { cx } from '../../kit/components/cx'
import { IconButton } from '../../kit/components/IconButton'
import { useGoUp } from '../../kit/hooks/router'
import { MenuIcon } from '../../kit/icons'
import { Icon } from '../../kit/icons/Icon'
import { MainDrawer } from '../drawer/MainDrawer'
import { HotkeyDefinitions, useScopedHotkeys } from '../hotkeys'
import { isShown } from '../sidebar/rows'
import { CreateGroupButton } from './CreateGroupButton'
import { MAIN_TABS, type MainTab } from './tabs'

const HOME = '/im'

/** The main tabs: a rail beside the list, or a bar below it on a phone. */
export function SidebarTabs({ isBottomBar = false }: { isBottomBar?: boolean }) {
  const intl = useIntl()
  const navigate = useNavigate()
  const goUp = useGoUp()
  const { pathname } = useLocation()
  const selected = useSelected(SidebarStore, (state) => state.sidebarSelectedTab)
  const [isDrawerOpen, setDrawerOpen] = useState(false)
  const unread = useSelected(conversations, (all) => all && sumUnread(all, ({ type }) => isShown(type))) ?? 0
  const isMuted = useSelected(
    conversations,
    (all) => !all || !sumUnread(all, ({ type, isNotificationsEnabled }) => isNotificationsEnabled && isShown(type)),
  )
  const tabs = MAIN_TABS.filter(({ name }) => !getWhitebrandValues().features.disabledTabs.includes(name))

  const open = ({ name, path }: MainTab) => {
    reportScreenView(name)
    if (pathname === path) return
    // On a phone Back leads home from every tab, and from there out.
    if (!isBottomBar || pathname === HOME) void navigate(path)
    else if (path === HOME) goUp(path, '')
    else void navigate(path, { replace: true })
  }
  useScopedHotkeys('all', [
    ...tabs.map((tab) => ({ shortcut: tab.shortcut, handler: () => open(tab) })),
    { shortcut: HotkeyDefinitions.global.hotkeys.openSettings, handler: () => openModal('settings') },
  ])

  const buttons = tabs.map((tab) => {
    const isSelected = tab.name === selected
    return (
      <button
        key={tab.name}
        type="button"
        data-testid={tab.testId}
        aria-current={isSelected ? 'page' : undefined}
        onClick={() => open(tab)}
        className={cx(
          'group flex w-full flex-col items-center gap-1 rounded-xl py-1.5 text-xs leading-4 transition-colors',
          isSelected
            ? 'font-medium text-primary [--icon-color:var(--color-primary)]'
            : 'text-typo-secondary [--icon-color:var(--color-text-secondary)] hover:text-typo-primary',
        )}
      >
        <span
          className={cx(
            'relative flex h-8 w-14 items-center justify-center rounded-full transition-colors',
            isSelected
              ? 'bg-[color-mix(in_oklab,var(--color-primary)_14%,transparent)]'
              : 'group-hover:bg-[color-mix(in_oklab,var(--color-text-primary)_7%,transparent)]',
          )}
        >
          <Icon name={tab.icon} />
          {tab.name === 'home' && (
            <CountBadge
              count={unread}
              label={intl.formatMessage({ id: 'message.unreadCount' }, { count: unread })}
              className={cx(
                '-top-0.5 absolute start-8 h-4.5 min-w-4.5 px-1 text-[0.6875rem] leading-none ring-2 ring-background-backgroundPaper',
                isMuted ? 'bg-typo-secondary text-background-backgroundPaper' : 'bg-error text-error-contrastText',
              )}
            />
          )}
        </span>
        {intl.formatMessage({ id: tab.titleId })}
      </button>
    )
  })

  if (isBottomBar)
    return (
      <nav className="relative flex h-16 shrink-0 items-center gap-1 border-dividerBorder border-t bg-background-backgroundPaper px-2">
        {buttons}
        <CreateGroupButton isFloating />
      </nav>
    )
  return (
    <nav className="flex w-24 shrink-0 flex-col items-center gap-1 border-dividerBorder border-e bg-background-backgroundPaper px-2 pt-2 pb-4">
      <IconButton
        size="large"
        className="mb-2"
        data-testid="drawerButton"
        aria-label={intl.formatMessage({ id: 'more' })}
        onPress={() => setDrawerOpen(true)}
      >
        <MenuIcon />
      </IconButton>
      {buttons}
      <span className="flex-1" />
      <CreateGroupButton />
      <MainDrawer isOpen={isDrawerOpen} onClose={() => setDrawerOpen(false)} />
    </nav>
  )
}
