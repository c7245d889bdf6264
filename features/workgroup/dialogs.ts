import type { UiPeer } from '../../app/peers/peer'
import { dialogs } from '../../ui/main/modals/dialog'

declare module '../../app/modals' {
  interface Modals {
    workgroupTasks: { peer: UiPeer }
    workgroupTransactions: { peer: UiPeer }
    workgroupTimeTracks: { peer: UiPeer }
  }
}

export default dialogs({
  workgroupTasks: () => import('./tasks/WorkgroupTasksModal'),
  workgroupTaskAddOrUpdate: () => import('./tasks/WorkgroupTaskModal'),
  workgroupTransactions: () => import('./transactions/WorkgroupTransactionsModal'),
  workgroupTransactionAddOrUpdate: () => import('./transactions/WorkgroupTransactionModal'),
  workgroupTimeTracks: () => import('./times/WorkgroupTimeTracksModal'),
  workgroupTimeTrackAddOrUpdate: () => import('./times/WorkgroupTimeTrackModal'),
})
