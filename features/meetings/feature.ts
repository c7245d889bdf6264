/*
 * Ties the meeting type and its item kinds to their logic and screen, which dynamic imports load
 * on demand.
 */
import { feature } from '../../app/features/feature'

export default feature({
  type: 'meeting',
  group: { number: 12, icon: 'Meeting', offered: [2, 4] },
  kinds: ['admin_meeting', 'admin_agenda', 'admin_approval', 'admin_tag', 'admin_position', 'admin_guest'],
  code: () => import('./meetings'),
  screen: () => import('./screen'),
})
