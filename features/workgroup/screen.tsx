/*
 * Shows a workgroup as an ordinary conversation and adds commands that open its lists of tasks,
 * transactions and time tracks. The peer given to the screen goes on to each dialog, which uses it
 * to find the items.
 */
import { openModal } from '../../app/modals'
import { ConversationBody } from '../../ui/conversation/page'
import type { FeatureScreen } from '../../ui/conversation/page/feature-screen'
import { searchCommand } from '../../ui/conversation/search/search'

/** People talk here as in any group; what they have to do and have paid is a press away. */
export default {
  View: ({ peer }) => (
    <div className="flex h-full flex-col">
      <ConversationBody peer={peer} />
    </div>
  ),
  // Guests get the search alone. The search command comes first in both cases, so it keeps its
  // place.
  useCommands: ({ peer, isGuest }) =>
    isGuest
      ? [searchCommand]
      : [
          searchCommand,
          { textId: 'tooltip.toolbar.tasks', icon: 'List', testId: 'workgroup-tasks', run: () => openModal('workgroupTasks', { peer }) },
          {
            textId: 'tooltip.toolbar.transactions',
            icon: 'Transaction',
            testId: 'workgroup-transactions',
            run: () => openModal('workgroupTransactions', { peer }),
          },
          {
            textId: 'tooltip.toolbar.timeTracks',
            icon: 'TimeTrack',
            testId: 'workgroup-time-tracks',
            run: () => openModal('workgroupTimeTracks', { peer }),
          },
        ],
} satisfies FeatureScreen
