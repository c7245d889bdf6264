import { Api } from '../../../api'
import { whileOnline } from '../../../app/account/online'
import { whenSent } from '../../../app/bridge/outcomes'
import { changeItem } from '../../../app/features/items'
import { buildJsonMessage } from '../../../app/messages/json'
import { tell } from '../../../app/notices'
import type { UiPeer } from '../../../app/peers/peer'
import { createStore, useSelected } from '../../../app/state'
import { type Cell, type FieldValue, type FormElement, toStoredValue } from '../../../ui/elements/form/element'
import { type FormPlace, sendAnswerFile } from '../../../ui/elements/form/place'
import type { Submission } from '../forms'
import { type Answers, draftKey, loadDraft, removeDraft, saveDraft } from './drafts'

/** Forms whose answers are on their way, by group; also while their screen is closed. */
const SendingStore = createStore<readonly number[], { type: 'BEGIN' | 'END'; gid: number }>({
  initial: [],
  reduce: (gids, { type, gid }) => (type === 'BEGIN' ? [...gids, gid] : gids.filter((one) => one !== gid)),
})

export const useIsSending = (gid: number): boolean => useSelected(SendingStore, (gids) => gids.includes(gid))

// A file that has arrived isn't sent again when another one fails.
const arrived = new WeakMap<File, Promise<string>>()

function sendOnce(place: FormPlace, file: File): Promise<string> {
  let sent = arrived.get(file)
  if (!sent) {
    sent = sendAnswerFile(place, file)
    arrived.set(file, sent)
    sent.catch(() => arrived.delete(file))
  }
  return sent
}

async function withoutFiles(place: FormPlace, value: FieldValue): Promise<FieldValue> {
  if (!Array.isArray(value) || !value.some((answer) => answer instanceof File)) return value
  return Promise.all(value.map((answer) => (answer instanceof File ? sendOnce(place, answer) : answer)))
}

export interface FilledForm {
  peer: UiPeer
  /** The id of the submission. Its files stand under it before it is there itself. */
  rid: string
  /** Those whose answers count. */
  elements: readonly FormElement[]
  answers: Answers
  /** The submission that is being changed. */
  edited?: Submission | null
}

/**
 * Resolves once the service has the answers; false when there is no connection, and the engine sends them later. Until then, and when
 * they are refused, nothing that was filled in is lost.
 */
export async function addOrUpdateSubmission({ peer, rid, elements, answers, edited }: FilledForm): Promise<boolean> {
  const place: FormPlace = { peer, submissionId: rid, senderId: edited?.senderId ?? null }
  const key = draftKey(peer.key, edited?.rid)
  SendingStore.dispatch({ type: 'BEGIN', gid: peer.id })
  try {
    const given = elements.filter(({ tag }) => answers[tag] !== null && answers[tag] !== undefined)
    const fields = await Promise.all(
      given.map(async ({ tag, type }): Promise<Cell> => ({ tag, value: toStoredValue(await withoutFiles(place, answers[tag]!), type) })),
    )
    if (edited) await changeItem(peer, rid, { content: { ...edited.content, fields } })
    else {
      const sent = whenSent(rid)
      Api.sendJsonMessage(peer, buildJsonMessage('wg_form', { content: { fields } }), null, rid)
      // From here on the engine keeps it, also through a restart.
      await removeDraft(key)
      if ((await whileOnline(sent.then(() => true))) === null) {
        sent.catch(async () => {
          tell('message.notSent')
          if (!(await loadDraft(key))) await saveDraft(key, answers, elements)
        })
        return false
      }
    }
    await removeDraft(key)
    return true
  } catch (error) {
    await saveDraft(key, answers, elements)
    throw error
  } finally {
    SendingStore.dispatch({ type: 'END', gid: peer.id })
  }
}
