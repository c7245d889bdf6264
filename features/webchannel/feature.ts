/*
 * Registers the web channel kind of group and imports its screen dynamically.
 */
import { feature } from '../../app/features/feature'

export default feature({
  type: 'webchannel',
  group: { number: 18, icon: 'WebChannel', offered: [3, 4] },
  kinds: [],
  screen: () => import('./screen'),
})
