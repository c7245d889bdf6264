/*
 * Declares the form feature; dynamic imports defer its code and screen.
 */
import { feature } from '../../app/features/feature'

export default feature({
  type: 'form',
  group: { number: 6, icon: 'Form', offered: [2, 3] },
  kinds: ['wg_form'],
  code: () => import('./forms'),
  screen: () => import('./screen'),
})
