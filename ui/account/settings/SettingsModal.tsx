/*
 * Holds two pages in one dialog: the settings and, one level deeper, the notifications.
 * SettingsPage asks for the second through onNotifications, and the frame's back handler returns
 * to the first.
 */
import { useState } from 'react'
import { ModalFrame, ModalPages } from '../../kit/components/ModalFrame'
import type { DialogProps } from '../../main/modals/dialog'
import { SettingsNotificationsPage } from './SettingsNotificationsPage'
import { SettingsPage } from './SettingsPage'

/** The own account, and how the program behaves. */
export default function SettingsModal({ isOpen, onClose }: DialogProps<'settings'>) {
  // Kept in the component, so a newly mounted dialog begins at the settings.
  const [page, setPage] = useState<'settings' | 'notifications'>('settings')
  // Title, back handler, depth and content all follow from this one value and so can't disagree.
  const isDeeper = page === 'notifications'
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      height="46rem"
      isBare
      titleFormattedMessageId={isDeeper ? 'modals.settings.notifications.title' : 'modals.settings.title'}
      backHandler={isDeeper ? () => setPage('settings') : undefined}
      testId="settings-modal"
    >
      <ModalPages page={page} depth={isDeeper ? 1 : 0}>
        <div className="relative min-h-0 flex-1 overflow-y-auto overscroll-contain pb-4">
          {isDeeper ? <SettingsNotificationsPage /> : <SettingsPage onNotifications={() => setPage('notifications')} />}
        </div>
      </ModalPages>
    </ModalFrame>
  )
}
