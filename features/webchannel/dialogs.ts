/*
 * Declares what the two web channel dialogs are opened with and imports the code of each
 * dynamically.
 */
import { dialogs } from '../../ui/main/modals/dialog'

declare module '../../app/modals' {
  interface Modals {
    webChannelConfig: { gid: number }
    webChannelHelp: Record<never, never>
  }
}

export default dialogs({
  webChannelConfig: () => import('./WebChannelConfigDialog'),
  webChannelHelp: () => import('./WebChannelHelpDialog'),
})
