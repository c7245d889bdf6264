import type { JsGroup } from '../../../api'
import { lasting } from '../../../api/lasting'
import { lostFiles } from '../../../app/features/held-files'
import { setting } from '../../../app/peers/group'
import { tellDeleted } from '../../../app/refusals'
import { readStored, removeStored, writeStored } from '../../../app/storage/local'
import { SharedDB } from '../../../app/storage/shared'
import { filledIn } from '../../../ui/elements/form/answer-words'
import { answersToKeep, type FieldValue, type FormElement, isRecord, readElements, readJson } from '../../../ui/elements/form/element'
import { renamed } from '../../../ui/elements/form/options'
import { forgetAbove } from './above'

export type Answers = Readonly<Record<string, FieldValue>>

/** A form begun anew, and each submission that is being changed, have a draft of their own. */
export const draftKey = (peerKey: string, editedRid?: string | null): string => (editedRid ? `${peerKey} ${editedRid}` : peerKey)

/** The database is too slow for a page that is going: what is newer than it waits here. */
const LATE = lasting('account', 'form-draft ')
const lateKey = (key: string): string => LATE + key
const NOTHING = '{}'

/** What was filled in before the form was left. */
export async function loadDraft(key: string): Promise<Answers | null> {
  const late = readStored(lateKey(key))
  try {
    if (late) {
      await SharedDB.setTempData(key, late)
      // It may have been sent meanwhile, or written on.
      if (readStored(lateKey(key)) === late) removeStored(lateKey(key))
    }
    const stored = readJson(late ?? (await SharedDB.getTempData(key))?.data, null)
    if (!isRecord(stored)) return null
    const lost = await lostFiles()
    // The form isn't sent without them: they have to be picked again.
    const found = (answer: unknown) => (lost.has(answer as string) ? { name: lost.get(answer as string)! } : answer)
    return Object.fromEntries(
      Object.entries(stored).map(([tag, value]) => [tag, Array.isArray(value) ? value.map(found) : value]),
    ) as Answers
  } catch (error) {
    console.warn('The unsent form can not be read', error)
    return null
  }
}

/** Null when there is nothing worth keeping. In a patch of something stored, an emptied answer is worth it. */
function written(answers: Answers, isPatch: boolean): string | null {
  // An answer that was taken back is kept as such, or the one before it would return.
  return Object.values(answers).every((value) => !isPatch && !value?.length) ? null : answersToKeep(answers)
}

/** At once where a page that goes leaves it, then in the database. */
export async function saveDraft(key: string, answers: Answers, isPatch = false): Promise<void> {
  const draft = written(answers, isPatch) ?? NOTHING
  // Where there is no room for it, the last one must not stay.
  if (!writeStored(lateKey(key), draft)) removeStored(lateKey(key))
  try {
    await (draft === NOTHING ? SharedDB.removeTempData(key) : SharedDB.setTempData(key, draft))
    // Somebody may have gone on writing.
    if (readStored(lateKey(key)) === draft) removeStored(lateKey(key))
  } catch (error) {
    console.warn('The unsent form can not be kept', error)
  }
}

/** Where the answers stand that somebody changes in a submission, as they were before. */
export const seenKey = (key: string): string => `${key} seen`

/** Where the options stand that its choices were made from. They may have other names when somebody comes back to it. */
export const offeredKey = (key: string): string => `${key} offered`

export const offeredIn = (elements: readonly FormElement[], given: Answers): Answers =>
  Object.fromEntries(elements.flatMap(({ tag, options }) => (options && given[tag]?.length ? [[tag, options]] : [])))

/** A draft with its choices by the names that they have now. */
export async function loadRenamedDraft(key: string, elements: readonly FormElement[]): Promise<Answers | null> {
  const [draft, offered] = [await loadDraft(key), await loadDraft(offeredKey(key))]
  const before = Object.entries(offered ?? {}).map(([tag, options]) => ({ tag, options: options as readonly string[] }))
  return draft && renamed(draft, before, elements)
}

export async function removeDraft(key: string): Promise<void> {
  forgetAbove(key)
  await Promise.all([key, seenKey(key), offeredKey(key)].map((one) => saveDraft(one, {})))
}

/** Nobody can send this draft any more. Its writer has back what was in it. */
export async function giveBackDraft(group: Pick<JsGroup, 'ext'> | null, key: string): Promise<void> {
  const draft = await loadDraft(key)
  tellDeleted(filledIn(readElements(setting(group, 'meta-schema')), draft ?? {}))
  await removeDraft(key)
}
