import { feature } from '../../app/features/feature'

export default feature({
  type: 'workgroup',
  kinds: ['task', 'transaction', 'time_track'],
  code: () => import('./items'),
  screen: () => import('./screen'),
})
