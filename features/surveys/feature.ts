import { feature } from '../../app/features/feature'

export default feature({ type: 'survey', kinds: ['submission'], code: () => import('./sheets'), screen: () => import('./screen') })
