/*
 * Declares what the workgroup's dialogs are opened with and imports the code of each dynamically.
 * The lists take the peer alone, the editors also the rid of an item.
 */
import type { UiPeer } from '../../app/peers/peer'
import { dialogs } from '../../ui/main/modals/dialog'

declare module '../../app/modals' {
  interface Modals {
    workgroupTasks: { peer: UiPeer }
    workgroupTransactions: { peer: UiPeer }
    workgroupTimeTracks: { peer: UiPeer }
    /** The editors of single items; without an id for a new one. */
    workgroupTaskAddOrUpdate: { peer: UiPeer; rid?: string }
    workgroupTransactionAddOrUpdate: { peer: UiPeer; rid?: string }
    workgroupTimeTrackAddOrUpdate: { peer: UiPeer; rid?: string }
  }
}

/**
 * These keys repeat the names declared above, and feature.ts refers to the editors by the same
 * names, so a renamed dialog has to change in each place.
 */
export default dialogs({
  workgroupTasks: () => import('./tasks/WorkgroupTasksModal'),
  workgroupTaskAddOrUpdate: () => import('./tasks/WorkgroupTaskModal'),
  workgroupTransactions: () => import('./transactions/WorkgroupTransactionsModal'),
  workgroupTransactionAddOrUpdate: () => import('./transactions/WorkgroupTransactionModal'),
  workgroupTimeTracks: () => import('./times/WorkgroupTimeTracksModal'),
  workgroupTimeTrackAddOrUpdate: () => import('./times/WorkgroupTimeTrackModal'),
})
