/*
 * Registers surveys as a feature, with sheets and screen loaded by dynamic import.
 */
import { feature } from '../../app/features/feature'

export default feature({
  type: 'survey',
  group: { number: 14, icon: 'Chart', offered: [3, 5] },
  kinds: ['submission'],
  code: () => import('./sheets'),
  screen: () => import('./screen'),
})
