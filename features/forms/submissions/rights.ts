import { Api, type JsGroup } from '../../../api'
import { isGroupAdmin, setting } from '../../../app/peers/group'
import { readSettings } from '../definition'

/**
 * What one may do with a submission: administrators everything, its sender what the form allows; without a rule both. A closed
 * form opens for administrators alone.
 */
export function rightsOn(group: JsGroup | null, senderId: number): { canEdit: boolean; canDelete: boolean } {
  if (isGroupAdmin(group)) return { canEdit: true, canDelete: true }
  const isOwn = senderId === Api.getUid()
  const text = setting(group, 'meta-settings')
  const { editableByUser, deletableByUser, disabled } = readSettings(text)
  const hasRules = text !== undefined
  return { canEdit: isOwn && !disabled && (!hasRules || editableByUser), canDelete: isOwn && (!hasRules || deletableByUser) }
}
