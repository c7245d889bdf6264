/*
 * Registers projects as a feature, whose code and screen load on demand.
 */
import { feature } from '../../app/features/feature'

export default feature({
  type: 'project',
  group: { number: 4, icon: 'Project', offered: [2, 1] },
  kinds: ['admin_list', 'admin_tag', 'task'],
  code: () => import('./items'),
  screen: () => import('./screen'),
})
