import { feature } from '../../app/features/feature'

export default feature({ type: 'note', kinds: ['note'], code: () => import('./notes') })
