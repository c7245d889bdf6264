import { feature } from '../../app/features/feature'

export default feature({
  type: 'workgroup',
  group: { number: 5, icon: 'Workgroup', offered: [2, 5] },
  kinds: ['task', 'transaction', 'time_track'],
  code: () => import('./items'),
  screen: () => import('./screen'),
})
