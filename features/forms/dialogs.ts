import { dialogs } from '../../ui/main/modals/dialog'
import type { ListView } from './editing'

declare module '../../app/modals' {
  interface Modals {
    /** `isNew`: begins with the first field. */
    formFields: { gid: number; isNew?: boolean }
    formSettings: { gid: number }
    formSubmissions: {
      gid: number /** Those of everybody, with what administrators may do. Otherwise one's own. */
      displayAll: boolean
    } & Partial<ListView>
    formSubmission: { gid: number; rid: string /** Begins with its comments. */; isTalk?: boolean; list?: ListView }
    formExport: { gid: number; format: 'csv' | 'xlsx' }
  }
}

export default dialogs({
  formFields: () => import('./builder/FormFieldsModal'),
  formSettings: () => import('./FormSettingsModal'),
  formSubmissions: () => import('./submissions/FormSubmissionsModal'),
  formSubmission: () => import('./submissions/FormSubmissionModal'),
  formExport: () => import('./submissions/FormExportModal'),
})
