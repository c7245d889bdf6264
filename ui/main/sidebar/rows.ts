import type { JsContact, JsDialog, JsGroup, JsPeerResult } from '../../../api'
import { fuzzyFilter } from '../../kit/text/search'

/** What the list shows, from top to bottom. */
export type Row =
  | { kind: 'dialog'; key: string; dialog: JsDialog }
  /** A group of the open network to which the user doesn't belong. */
  | { kind: 'join'; key: string; group: JsGroup }
  | { kind: 'contact'; key: string; contact: JsContact }
  | { kind: 'peer'; key: string; result: JsPeerResult }
  | { kind: 'header'; key: string; textId: string; name?: string }

export const rowHeight = ({ kind }: Row): number => (kind === 'header' ? 44 : 72)

const HIDDEN = ['mailbox', 'showcase', 'note']
/** Whether the list has conversations of this type. */
export const isShown = (type: string | undefined) => !HIDDEN.includes(type ?? '')

const dialogRow = (dialog: JsDialog): Row => ({ kind: 'dialog', key: dialog.peer.peer.key, dialog })

/** The conversations; inside a network also its groups that the user may join. */
export function listRows(dialogs: readonly JsDialog[], networkGroups: readonly JsGroup[]): readonly Row[] {
  const rows = dialogs.filter(({ type }) => isShown(type)).map(dialogRow)
  // The engine's answer may be a second old, and the user have joined since.
  const joined = new Set(dialogs.map(({ peer }) => peer.peer.key))
  const others = networkGroups.filter(({ id, isMember, type }) => !isMember && isShown(type) && !joined.has(`g${id}`))
  if (others.length === 0) return rows
  return [
    ...rows,
    { kind: 'header', key: 'others', textId: 'sidebar.recents.notMemberDialogs' },
    ...others.map((group): Row => ({ kind: 'join', key: `join-${group.id}`, group })),
  ]
}

/** What was found: first among the conversations, then the contacts, then whatever the service knows. Each peer stands once. */
export function searchRows({
  query,
  dialogs,
  contacts,
  found,
  network,
  typeOf,
}: {
  query: string
  dialogs: readonly JsDialog[]
  contacts: readonly JsContact[]
  found: readonly JsPeerResult[]
  /** The network or organisation that is searched alone. */
  network: string | null
  /** The type of a group that was found; undefined for a user. */
  typeOf: (result: JsPeerResult) => string | undefined
}): readonly Row[] {
  const recent = fuzzyFilter(
    query,
    dialogs.filter(({ type }) => isShown(type)),
    ({ peer }) => [peer.title],
  )
  const known = new Set(recent.map(({ peer }) => peer.peer.key))
  const people = network === null ? fuzzyFilter(query, contacts, ({ completeName }) => [completeName]) : []
  const newPeople = people.filter(({ uid }) => !known.has(`u${uid}`))
  for (const { uid } of newPeople) known.add(`u${uid}`)
  const others = found.filter((result) => !known.has(result.peerInfo.peer.key) && isShown(typeOf(result)))

  const section = (textId: string, rows: readonly Row[], name?: string): readonly Row[] =>
    rows.length === 0 ? [] : [{ kind: 'header', key: textId, textId, ...(name && { name }) }, ...rows]
  return [
    ...section(network === null ? 'sidebar.recents.recent' : 'sidebar.recents.searchResults', recent.map(dialogRow), network ?? undefined),
    ...section(
      'sidebar.recents.contacts',
      newPeople.map((contact) => ({ kind: 'contact', key: `u${contact.uid}`, contact })),
    ),
    ...section(
      'sidebar.recents.allUsers',
      others.map((result) => ({ kind: 'peer', key: result.peerInfo.peer.key, result })),
    ),
  ]
}
