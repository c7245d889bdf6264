import { feature } from '../../app/features/feature'

export default feature({ type: 'webchannel', kinds: [], screen: () => import('./screen') })
