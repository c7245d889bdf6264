/*
 * Registers the workgroup kind of group, its three kinds of items and the dialog that edits each.
 */
import { feature } from '../../app/features/feature'

export default feature({
  type: 'workgroup',
  group: { number: 5, icon: 'Workgroup', offered: [2, 5] },
  kinds: ['task', 'transaction', 'time_track'],
  editors: {
    task: { textId: 'compose.task', icon: 'List', dialog: 'workgroupTaskAddOrUpdate' },
    transaction: { textId: 'compose.transaction', icon: 'Transaction', dialog: 'workgroupTransactionAddOrUpdate' },
    time_track: { textId: 'compose.timeTrack', icon: 'TimeTrack', dialog: 'workgroupTimeTrackAddOrUpdate' },
  },
  // Imported apart from the screen, so the items' code can be loaded without it.
  code: () => import('./items'),
  screen: () => import('./screen'),
})
