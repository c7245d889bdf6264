import { Api, type JsGroup } from '../../../api'
import { isGroupAdmin, setting } from '../../../app/peers/group'
import { readSettings } from '../definition'

/** What one may do with a submission: administrators everything, its sender what the form allows. A closed form opens for administrators alone. */
export function rightsOn(group: JsGroup | null, senderId: number): { canEdit: boolean; canDelete: boolean } {
  if (isGroupAdmin(group)) return { canEdit: true, canDelete: true }
  const isOwn = senderId === Api.getUid()
  const { editableByUser, deletableByUser, disabled } = readSettings(setting(group, 'meta-settings'))
  return { canEdit: isOwn && !disabled && editableByUser, canDelete: isOwn && deletableByUser }
}
