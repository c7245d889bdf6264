/*
 * Registers the two survey dialogs with the parameters each takes; their code is loaded by dynamic
 * import.
 */
import { dialogs } from '../../ui/main/modals/dialog'

declare module '../../app/modals' {
  interface Modals {
    /** `isNew`: begins with the first question. */
    surveySettings: { gid: number; isNew?: boolean }
    surveyResults: { gid: number }
  }
}

export default dialogs({
  surveySettings: () => import('./settings/SurveySettingsModal'),
  surveyResults: () => import('./SurveyResultsModal'),
})
