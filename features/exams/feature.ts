/*
 * Registers the exam feature, importing its sheets and screen on demand.
 */
import { feature } from '../../app/features/feature'

export default feature({
  type: 'exam',
  group: { number: 13, icon: 'Apps', offered: [3, 1] },
  kinds: ['submission'],
  code: () => import('./sheets'),
  screen: () => import('./screen'),
})
