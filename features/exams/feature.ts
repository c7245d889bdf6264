import { feature } from '../../app/features/feature'

export default feature({ type: 'exam', kinds: ['submission'], code: () => import('./sheets'), screen: () => import('./screen') })
