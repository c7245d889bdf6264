/*
 * Registers the forum and its two kinds of items; code and screen load on demand.
 */
import { feature } from '../../app/features/feature'

export default feature({
  type: 'forum',
  group: { number: 17, icon: 'Forum', offered: [3, 3] },
  kinds: ['section', 'subject'],
  code: () => import('./forum'),
  screen: () => import('./screen'),
})
