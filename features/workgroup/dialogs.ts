import { dialogs } from '../../ui/main/modals/dialog'
import './modals'

export default dialogs({
  workgroupTasks: () => import('./tasks/WorkgroupTasksModal'),
  workgroupTaskAddOrUpdate: () => import('./tasks/WorkgroupTaskModal'),
  workgroupTransactions: () => import('./transactions/WorkgroupTransactionsModal'),
  workgroupTransactionAddOrUpdate: () => import('./transactions/WorkgroupTransactionModal'),
  workgroupTimeTracks: () => import('./times/WorkgroupTimeTracksModal'),
  workgroupTimeTrackAddOrUpdate: () => import('./times/WorkgroupTimeTrackModal'),
})
