import { dialogs } from '../../ui/main/modals/dialog'

declare module '../../app/modals' {
  interface Modals {
    surveySettings: { gid: number }
    surveyResults: { gid: number }
  }
}

export default dialogs({
  surveySettings: () => import('./settings/SurveySettingsModal'),
  surveyResults: () => import('./SurveyResultsModal'),
})
