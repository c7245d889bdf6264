import { feature } from '../../app/features/feature'

export default feature({ type: 'forum', kinds: ['section', 'subject'], code: () => import('./forum'), screen: () => import('./screen') })
