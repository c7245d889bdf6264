import { dialogs } from '../../ui/main/modals/dialog'
import './modals'

export default dialogs({
  workgroupTasks: () => import('./tasks/WorkgroupTasksModal'),
  workgroupTask: () => import('./tasks/WorkgroupTaskModal'),
  workgroupTransactions: () => import('./transactions/WorkgroupTransactionsModal'),
  workgroupTransaction: () => import('./transactions/WorkgroupTransactionModal'),
  workgroupTimeTracks: () => import('./times/WorkgroupTimeTracksModal'),
  workgroupTimeTrack: () => import('./times/WorkgroupTimeTrackModal'),
})
