/*
 * Registers the showcase kinds and loads their code on demand.
 */
import { feature } from '../../app/features/feature'

export default feature({
  type: 'showcase',
  group: { icon: 'Star' },
  kinds: ['admin_showcase', 'admin_row', 'admin_row_item'],
  code: () => import('./showcase'),
})
