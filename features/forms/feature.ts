import { feature } from '../../app/features/feature'

export default feature({ type: 'form', kinds: ['wg_form'], code: () => import('./forms'), screen: () => import('./screen') })
