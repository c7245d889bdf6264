import { feature } from '../../app/features/feature'

export default feature({
  type: 'education',
  kinds: ['section', 'lesson', 'exam', 'survey', 'form', 'profile_info'],
  code: () => import('./course'),
  screen: () => import('./screen'),
})
