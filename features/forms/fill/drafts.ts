import { SharedDB } from '../../../app/storage/shared'
import { FILE_TYPES, type FieldValue, type FormElement, isRecord, readJson } from '../../../ui/elements/form/element'

export type Answers = Readonly<Record<string, FieldValue>>

/** A form begun anew, and each submission that is being changed, have a draft of their own. */
export const draftKey = (peerKey: string, editedRid?: string | null): string => (editedRid ? `${peerKey} ${editedRid}` : peerKey)

/** What was filled in before the form was left. Picked files can't be kept. */
export async function loadDraft(key: string): Promise<Answers | null> {
  try {
    const stored = readJson((await SharedDB.getTempData(key))?.data, null)
    return isRecord(stored) ? (stored as Answers) : null
  } catch (error) {
    console.warn('The unsent form can not be read', error)
    return null
  }
}

export async function saveDraft(key: string, answers: Answers, elements: readonly FormElement[]): Promise<void> {
  const files = new Set(elements.filter(({ type }) => FILE_TYPES.includes(type)).map(({ tag }) => tag))
  // An answer that was taken back is kept as such, or the one before it would return.
  const kept = Object.entries(answers).filter(([tag]) => !files.has(tag))
  try {
    if (kept.every(([, value]) => !value?.length)) await SharedDB.removeTempData(key)
    else await SharedDB.setTempData(key, JSON.stringify(Object.fromEntries(kept)))
  } catch (error) {
    console.warn('The unsent form can not be kept', error)
  }
}

export const removeDraft = (key: string): Promise<void> => saveDraft(key, {}, [])
