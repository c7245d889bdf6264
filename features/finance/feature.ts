/*
 * Declares the finance group type with its item kinds, importing book and screen on demand.
 */
import { feature } from '../../app/features/feature'

export default feature({
  type: 'finance',
  group: { number: 3, icon: 'Finance', offered: [2, 2] },
  kinds: ['transaction', 'admin_source', 'admin_tag'],
  code: () => import('./book'),
  screen: () => import('./screen'),
})
