/*
 * Declares the three list dialogs, each opened with the peer alone.
 */
import type { UiPeer } from '../../app/peers/peer'

declare module '../../app/modals' {
  interface Modals {
    workgroupTasks: { peer: UiPeer }
    workgroupTransactions: { peer: UiPeer }
    workgroupTimeTracks: { peer: UiPeer }
  }
}
