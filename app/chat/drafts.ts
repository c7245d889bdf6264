import { Api, type JsDraft } from '../../api'
import { lasting } from '../../api/lasting'
import type { UiMessage } from '../messages/message'
import type { ChatTarget } from './chat'

// The engine keeps a draft for each conversation and each item. A discussion between two people isn't told apart there, so its
// draft lives only as long as the page: it must not turn up in the next person's.
const between = new Map<string, JsDraft>()
const privateKey = ({ peer, parentId, receiverId }: ChatTarget) => (receiverId ? `${peer.key} ${parentId} ${receiverId}` : null)

export function loadDraft(target: ChatTarget): JsDraft {
  const key = privateKey(target)
  if (key) return between.get(key) ?? { draft: '', rid: '', parentId: target.parentId ?? '' }
  return target.parentId ? Api.loadDraftWithParentId(target.peer, target.parentId) : Api.loadDraft(target.peer)
}

export function saveDraft(target: ChatTarget, draft: string, rid: string | null): void {
  const key = privateKey(target)
  if (key) between.set(key, { draft, rid: rid ?? '', parentId: target.parentId ?? '' })
  else Api.saveDraft(target.peer, draft, rid, target.parentId)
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
  const stored = Api.preferencesGetString(editKey(target))
  if (!stored) return null
  try {
    const { message, text } = JSON.parse(stored) as OpenEdit
    return { text, message: { ...message, fullDate: new Date(message.fullDate) } }
  } catch (error) {
    console.warn("An unfinished edit can't be read", error)
    return null
  }
}

export const keepEdit = (target: ChatTarget, edit: OpenEdit | null): void =>
  Api.preferencesPutString(editKey(target), edit && JSON.stringify(edit))
