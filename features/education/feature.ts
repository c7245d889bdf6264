/*
 * Declares the education feature for the app, with code and screen behind dynamic imports.
 */
import { feature } from '../../app/features/feature'

export default feature({
  type: 'education',
  group: { number: 15, icon: 'GraduationCap', offered: [3, 2] },
  kinds: ['section', 'lesson', 'exam', 'survey', 'form', 'profile_info'],
  code: () => import('./course'),
  screen: () => import('./screen'),
})
