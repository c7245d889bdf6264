/*
 * Plugs the forum into the feature page: its view, and a toolbar command for administrators that
 * switches editing.
 */
import type { FeatureScreen } from '../../ui/conversation/page/feature-screen'
import { usePlace } from '../../ui/elements/outline/place'
import { ForumPage } from './ForumPage'
import { NO_FORUM, toggleEditing, useForum } from './forum'

export default {
  View: ForumPage,
  useCommands({ group, isAdmin }) {
    const { isEditing } = useForum(group) ?? NO_FORUM
    const { itemId } = usePlace()
    // Within a subject there is no list to edit. The hooks stand above this return because they
    // must run on every render.
    if (!isAdmin || itemId) return []
    return [
      {
        textId: 'tooltip.toolbar.forumEdit',
        icon: isEditing ? 'Check' : 'Edit',
        testId: 'forum-editing-toggle',
        isOn: isEditing,
        run: () => toggleEditing(group.id),
      },
    ]
  },
} satisfies FeatureScreen
