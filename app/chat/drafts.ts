import { Api, type JsDraft } from '../../api'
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

const targetKey = ({ peer, parentId, receiverId }: ChatTarget) => `${peer.key} ${parentId ?? ''} ${receiverId ?? ''}`

interface OpenEdit {
  message: UiMessage
  text: string
}

/** Edits that were left unfinished; they wait as long as the page lives. */
const edits = new Map<string, OpenEdit>()

export const loadEdit = (target: ChatTarget): OpenEdit | undefined => edits.get(targetKey(target))

export function keepEdit(target: ChatTarget, edit: OpenEdit | null): void {
  if (edit) edits.set(targetKey(target), edit)
  else edits.delete(targetKey(target))
}
