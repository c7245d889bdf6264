/*
 * Registers notes as a feature whose code loads on demand.
 */
import { feature } from '../../app/features/feature'

export default feature({ type: 'note', group: { number: 19 }, kinds: ['note'], code: () => import('./notes') })
