import { feature } from '../../app/features/feature'

export default feature({
  type: 'finance',
  kinds: ['transaction', 'admin_source', 'admin_tag'],
  code: () => import('./book'),
  screen: () => import('./screen'),
})
