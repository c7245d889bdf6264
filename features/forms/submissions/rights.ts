import { Api, type JsGroup } from '../../../api'
import { formRules, mayChangeAnswers } from '../../../api/group-rules'
import { isGroupAdmin, setting } from '../../../app/peers/group'

/** What one may do with a submission: administrators everything, its sender what the form allows. */
export function rightsOn(group: JsGroup | null, senderId: number): { canEdit: boolean; canDelete: boolean } {
  if (isGroupAdmin(group)) return { canEdit: true, canDelete: true }
  const isOwn = senderId === Api.getUid()
  const stored = setting(group, 'meta-settings')
  return { canEdit: isOwn && mayChangeAnswers(stored), canDelete: isOwn && formRules(stored).deletable_by_users }
}
