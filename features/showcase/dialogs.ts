import { dialogs } from '../../ui/main/modals/dialog'
import type { Media } from './rules'

declare module '../../app/modals' {
  interface Modals {
    showcaseAddSection: { gid: number; pageId: string }
    showcaseEditItem: { gid: number; itemId: string }
    /** Title of a banner or slider; title, description and entries of a list. */
    showcaseEditRow: { gid: number; rowId: string }
    /** `callback` gets the unique id of who was chosen. */
    showcasePickPeer: { callback(uid: string): void }
    showcaseMedia: { text?: string; stream?: string; media?: Media }
  }
}

export default dialogs({
  showcaseAddSection: () => import('./edit/AddSectionModal'),
  showcaseEditItem: () => import('./edit/ItemModal'),
  showcaseEditRow: () => import('./edit/RowModal'),
  showcasePickPeer: () => import('./edit/PickPeerModal'),
  showcaseMedia: () => import('./MediaModal'),
})
