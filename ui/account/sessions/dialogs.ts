/*
 * Ties two dialog names to modules that are imported on demand.
 */
import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  activeSessions: () => import('./ActiveSessionsModal'),
  blockedUsers: () => import('./BlockedUsersModal'),
})
