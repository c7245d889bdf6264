import { dialogs } from '../../ui/main/modals/dialog'

declare module '../../app/modals' {
  interface Modals {
    /** `isOwn`: only what the own user has answered. */
    examSubmissions: { gid: number; isOwn?: boolean }
    examSubmission: { gid: number; rid: string }
    examCorrection: { gid: number; rid: string; questionId: string }
    /** `isNew`: begins with the first question. */
    examSettings: { gid: number; isNew?: boolean }
  }
}

export default dialogs({
  examSubmissions: () => import('./ExamSubmissionsModal'),
  examSubmission: () => import('./ExamSubmissionModal'),
  examCorrection: () => import('./ExamCorrectionModal'),
  examSettings: () => import('./settings/ExamSettingsModal'),
})
