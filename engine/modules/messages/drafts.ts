import { writeJson } from '../../../api/exact-json'
import { type Peer, uniqueId } from '../../model/peer'
import { logError } from '../../runtime/log'
import type { Modules } from '../container/modules'

type Settings = Pick<Modules['settings'], 'getString' | 'changeSetting'>

/** What was typed and not sent; `rid` is the message that is being edited. */
export interface Draft {
  readonly draft: string
  readonly rid: string
  readonly parentId: string
}

const suffix = (peer: Peer, parentId?: bigint): string => (parentId === undefined ? `${uniqueId(peer)}` : `${uniqueId(peer)}_${parentId}`)

export function loadDraft(settings: Settings, peer: Peer, parentId?: bigint): Draft {
  const key = suffix(peer, parentId)
  const text = settings.getString(`drafts2_${key}`)
  const parent = parentId === undefined ? '' : String(parentId)
  // Earlier versions kept the bare text.
  if (!text) return { draft: settings.getString(`drafts_${key}`) ?? '', rid: '', parentId: parent }
  try {
    const stored = JSON.parse(text) as Partial<Record<keyof Draft, unknown>>
    const member = (name: keyof Draft) => (stored[name] == null ? '' : String(stored[name]))
    return { draft: member('draft'), rid: member('rid'), parentId: parent || member('parentId') }
  } catch (failure) {
    logError('Drafts', failure)
    return { draft: '', rid: '', parentId: parent }
  }
}

/** Without a text there is no draft any longer. */
export function saveDraft(settings: Settings, peer: Peer, text: string | null, rid: string | null, parentId?: bigint): void {
  const key = suffix(peer, parentId)
  settings.changeSetting(`drafts2_${key}`, text === null ? null : writeJson({ draft: text, rid: rid ?? '' }))
  // Or an old one would come back in its place.
  if (text === null) settings.changeSetting(`drafts_${key}`, null)
}
