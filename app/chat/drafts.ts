import { Api, type JsDraft } from '../../api'
import { lasting } from '../../api/lasting'
import type { UiMessage } from '../messages/message'
import type { ChatTarget } from './chat'

// The engine keeps a draft for each conversation and each item. What isn't for everybody who reads there is kept here: it must not turn
// up before them, or in the next person's discussion.
const PRIVATE = lasting('account', 'private-draft ')
const privateKey = ({ peer, parentId, isPublic, receiverId }: ChatTarget) =>
  receiverId || isPublic === false ? `${PRIVATE}${peer.key} ${parentId} ${receiverId ?? ''}` : null

function read<Stored>(key: string): Stored | null {
  try {
    return JSON.parse(Api.preferencesGetString(key) || 'null') as Stored | null
  } catch (error) {
    console.warn("What was being written can't be read", error)
    return null
  }
}

export function loadDraft(target: ChatTarget): JsDraft {
  const key = privateKey(target)
  if (key) return read<JsDraft>(key) ?? { draft: '', rid: '', parentId: target.parentId ?? '' }
  return target.parentId ? Api.loadDraftWithParentId(target.peer, target.parentId) : Api.loadDraft(target.peer)
}

export function saveDraft(target: ChatTarget, draft: string, rid: string | null): void {
  const key = privateKey(target)
  if (!key) Api.saveDraft(target.peer, draft, rid, target.parentId)
  else Api.preferencesPutString(key, draft || rid ? JSON.stringify({ draft, rid: rid ?? '', parentId: target.parentId ?? '' }) : null)
}

/** What was being written where nothing can be written any more. */
export function takeDraft(target: ChatTarget): string {
  const { draft } = loadDraft(target)
  if (draft) saveDraft(target, '', null)
  return draft
}

interface OpenEdit {
  message: UiMessage
  text: string
}

const EDIT = lasting('account', 'open-edit ')
export const editKey = ({ peer, parentId, receiverId }: ChatTarget) => `${EDIT}${peer.key} ${parentId ?? ''} ${receiverId ?? ''}`

/** An edit that was left unfinished, or that the service refused. It stays on this device. */
export function loadEdit(target: ChatTarget): OpenEdit | null {
  const stored = read<OpenEdit>(editKey(target))
  return stored && { ...stored, message: { ...stored.message, fullDate: new Date(stored.message.fullDate) } }
}

export const keepEdit = (target: ChatTarget, edit: OpenEdit | null): void =>
  Api.preferencesPutString(editKey(target), edit && JSON.stringify(edit))
