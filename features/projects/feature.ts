import { feature } from '../../app/features/feature'

export default feature({
  type: 'project',
  kinds: ['admin_list', 'admin_tag', 'task'],
  code: () => import('./items'),
  screen: () => import('./screen'),
})
