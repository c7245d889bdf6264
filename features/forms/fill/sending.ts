import { Api } from '../../../api'
import { asRead } from '../../../api/direction'
import { type Json, writeJson } from '../../../api/exact-json'
import { answersForAdmins } from '../../../api/form-answers'
import { formRules } from '../../../api/group-rules'
import { whileOnline } from '../../../app/account/online'
import { sendText } from '../../../app/chat/send'
import { tellFailure } from '../../../app/failures'
import { sendHeldFiles, whenFilesHeld } from '../../../app/features/held-files'
import { addItem, changeItemFully, tellUnsent } from '../../../app/features/items'
import { Refusal } from '../../../app/features/judge'
import { MessagesDB } from '../../../app/messages/database'
import { isPart } from '../../../app/messages/talk'
import { tell } from '../../../app/notices'
import { answerReceiver, setting } from '../../../app/peers/group'
import type { UiPeer } from '../../../app/peers/peer'
import { createValue, useSelected } from '../../../app/state'
import { answered, formatText } from '../../../app/texts'
import { plainAnswer } from '../../../ui/elements/form/answer-words'
import { type Cell, type FormElement, FormFieldType, toStoredValue } from '../../../ui/elements/form/element'
import type { Submission } from '../forms'
import { type Answers, draftKey, loadDraft, removeDraft, saveDraft, seenKey } from './drafts'

/** Forms whose answers are on their way, by group; also while their screen is closed. */
const SendingStore = createValue<readonly number[]>([])

export const useIsSending = (gid: number): boolean => useSelected(SendingStore, (gids) => gids.includes(gid))

/** Resolves once nobody looks at the page any more: a phone may throw it away then. */
const whenHidden = (signal: AbortSignal): Promise<null> =>
  new Promise((resolve) => {
    const look = () => document.hidden && resolve(null)
    document.addEventListener('visibilitychange', look, { signal })
    look()
  })

/** Answers wait for their files, unless the connection or the page goes meanwhile. Both are kept then, and go out when they can. */
async function arrival(files: Promise<void>): Promise<void> {
  const end = new AbortController()
  const hasArrived = await Promise.race([whileOnline(files.then(() => true)), whenHidden(end.signal)]).finally(() => end.abort())
  if (!hasArrived) files.catch((error) => tellFailure(error, 'message.notSent'))
}

export interface FilledForm {
  peer: UiPeer
  /** The id of the submission. Its files stand under it before it is there itself. */
  rid: string
  elements: readonly FormElement[]
  /** Whether its answer counts: what was hidden just now by other answers doesn't. */
  isKept: (element: FormElement) => boolean
  /** What this person has filled in. */
  given: Answers
  /** What stood there before, in a submission that is being changed. */
  seen: Answers
  /** The submission that is being changed. */
  edited: Submission | null
}

/**
 * The answers as they are stored, and what stood there when this person began to change them. The difference is what this person did; what
 * nobody has touched here is the same in both.
 */
export function cellsOf({ elements, isKept, given, seen, edited }: FilledForm): { to: Cell[]; from: Cell[] } {
  const fields: readonly Cell[] = Array.isArray(edited?.content.fields) ? edited.content.fields : []
  const stored = new Map(fields.map((cell) => [String(cell?.tag), cell]))
  const types = new Map(elements.map(({ tag, type }) => [tag, type]))
  const cells = elements.filter(isKept).flatMap(({ tag, type }): Cell[] => {
    const held = stored.get(tag)
    const value = given[tag]
    if (value === undefined) return held ? [held] : []
    if (value === null && !held) return []
    return [{ ...held, tag, value: toStoredValue(value, type) }]
  })
  const before = ([tag, cell]: [string, Cell]): Cell => {
    const value = given[tag] === undefined ? undefined : seen[tag]
    return value === undefined ? cell : { ...cell, value: toStoredValue(value, types.get(tag)!) }
  }
  return {
    // A field that this device hasn't heard of yet may have been answered.
    to: [...cells, ...[...stored].flatMap(([tag, cell]) => (types.has(tag) ? [] : [cell]))],
    from: [...stored].map(before),
  }
}

/** What administrators alone see in a form, only they get as a file. */
async function sendFiles(place: Parameters<typeof sendHeldFiles>[0], elements: readonly FormElement[], fields: readonly Cell[]) {
  const hidden = answersForAdmins(elements)
  const send = (isHidden: boolean) =>
    sendHeldFiles(
      isHidden ? { ...place, senderId: Api.getUid() } : place,
      writeJson(fields.filter(({ tag }) => hidden.has(tag) === isHidden)),
    )
  await Promise.all([send(false), ...(hidden.size > 0 ? [send(true)] : [])])
}

/** An answer may run the other way than what stands around it. */
const apart = (answer: string): string => `\u2068${asRead(answer)}\u2069`

/** Whoever has given the answers reads what somebody else has made of them. */
function tellSender({ peer, elements, edited }: FilledForm, to: readonly Cell[], from: readonly Cell[]): void {
  const isRead = formRules(setting(Api.getGroup(peer.id), 'meta-settings')).can_read_timeline
  if (!edited || edited.senderId === Api.getUid() || !isRead) return
  const hidden = answersForAdmins(elements)
  const lines = elements.flatMap((element) => {
    const { tag, type, title = '' } = element
    const [before, after] = [from, to].map((cells) => cells.find((cell) => cell.tag === tag)?.value ?? '') as [string, string]
    if (before === after || hidden.has(tag)) return []
    // Of files and places only the question can be told. So it is with people, who may have another name on this device, and with tables.
    const isPlain = type !== FormFieldType.USER && type !== FormFieldType.TABLE
    const [was, is] = [before, after].map((value) => (value === '' ? '–' : isPlain && plainAnswer(element, value)))
    if (!was || !is) return title
    return `${answered(title, apart(is))} ${formatText('modals.formSubmission.before', { value: apart(was) })}`
  })
  if (lines.length === 0) return
  sendText({ peer, quote: null, parentId: edited.rid, isPublic: false, receiver: String(edited.senderId) }, lines.join('\n'))
}

/** Files that this person has replaced, or whose question another answer has hidden, would go on standing there as if they held. */
async function removeReplaced({ peer, rid }: FilledForm, to: readonly Cell[], from: readonly Cell[]): Promise<void> {
  const [before, after] = [writeJson(from), writeJson(to)]
  const gone = (await MessagesDB(peer.key).getThread(rid)).filter(
    ({ rid, ext, isOut }) => isOut && isPart(ext) && before.includes(rid) && !after.includes(rid),
  )
  if (gone.length > 0)
    Api.deleteMessage(
      peer,
      gone.map(({ rid }) => rid),
      true,
    )
}

/**
 * Resolves once the service has the answers, or when there is no connection, and they are sent later: they are `kept`. Until then, and when
 * they are refused, nothing that was filled in is lost. A change says what this person did; what others have answered meanwhile stays, and
 * the person has read then what was `undone`.
 */
export async function addOrUpdateSubmission(form: FilledForm): Promise<'sent' | 'kept' | 'undone'> {
  const { peer, rid, given, seen, edited } = form
  const key = draftKey(peer.key, edited?.rid)
  const place = { peer, submissionId: rid, senderId: edited?.senderId ?? Api.getUid() }
  const keep = () => Promise.all([saveDraft(key, given, edited !== null), edited && saveDraft(seenKey(key), seen, true)])
  SendingStore.change((gids) => [...gids, peer.id])
  try {
    // Files may take long, and the page may be closed meanwhile. Where all of them are on the disk, nothing here waits for it.
    void keep()
    await whenFilesHeld()
    const { to: fields, from } = cellsOf(form)
    await arrival(sendFiles(place, form.elements, fields))
    const data = { content: { fields } as unknown as Json }
    let sent: Promise<boolean>
    if (edited) {
      const seenContent = { content: { ...edited.content, fields: from } }
      sent = changeItemFully(peer, rid, { content: { ...edited.content, fields } }, { seen: seenContent })
      sent
        .then((isDone) => {
          // Nobody reads a decision that doesn't hold, and files that still do stay.
          if (!isDone) return
          tellSender(form, fields, from)
          return removeReplaced(form, fields, from)
        })
        .catch((error) => console.warn('Replaced files stay', error))
    } else sent = addItem(peer, 'wg_form', data, { rid, receiver: answerReceiver(peer.id) }).sent.then(() => true)
    // From here on it is kept elsewhere, also through a restart.
    await removeDraft(key)
    const isDone = await whileOnline(sent)
    if (isDone === null) {
      sent.catch(async (error) => {
        // Its reason was told already, with what was written.
        if (error instanceof Refusal) return
        // The form on the screen is another one by now.
        if (edited) tell('message.notSent')
        else await tellUnsent(peer, { dataType: 'wg_form', data })
        if (!(await loadDraft(key))) await keep()
      })
      return 'kept'
    }
    return isDone ? 'sent' : 'undone'
  } catch (error) {
    await keep()
    throw error
  } finally {
    SendingStore.change((gids) => gids.filter((gid) => gid !== peer.id))
  }
}
