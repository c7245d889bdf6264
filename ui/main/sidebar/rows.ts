import type { JsContact, JsDialog, JsGroup, JsPeerResult } from '../../../api'
import { closestFirst, findNames, fuzzyFilter } from '../../kit/text/search'

/** What the list shows, from top to bottom. */
export type Row =
  | { kind: 'dialog'; key: string; dialog: JsDialog }
  /** A group of the open network to which the user doesn't belong. */
  | { kind: 'join'; key: string; group: JsGroup }
  | { kind: 'contact'; key: string; contact: JsContact }
  | { kind: 'peer'; key: string; result: JsPeerResult }
  | { kind: 'header'; key: string; textId: string; name?: string }

export function nameOf(row: Row): string {
  switch (row.kind) {
    case 'dialog':
      return row.dialog.peer.title
    case 'join':
      return row.group.name
    case 'contact':
      return row.contact.completeName
    case 'peer':
      return row.result.peerInfo.title
    case 'header':
      return ''
  }
}

export const rowHeight = ({ kind }: Row): number => (kind === 'header' ? 44 : 72)

const HIDDEN = ['mailbox', 'showcase', 'note']
/** Whether the list has conversations of this type. */
export const isShown = (type: string | undefined) => !HIDDEN.includes(type ?? '')

const dialogRow = (dialog: JsDialog): Row => ({ kind: 'dialog', key: dialog.peer.peer.key, dialog })

/** Whether somebody may join a group of a network to which he belongs. */
export const isOffered = ({ isMember, isDeleted, accessInParent, shortName, type }: JsGroup): boolean =>
  !isMember && !isDeleted && (accessInParent || !!shortName) && isShown(type)

/** The conversations; inside a network also its groups that the user may join. */
export const listRows = (dialogs: readonly JsDialog[], offered: readonly JsGroup[]): readonly Row[] => [
  ...dialogs.filter(({ type }) => isShown(type)).map(dialogRow),
  ...joinRows(dialogs, offered),
]

function joinRows(dialogs: readonly JsDialog[], offered: readonly JsGroup[]): readonly Row[] {
  // The user may have joined a moment ago.
  const joined = new Set(dialogs.map(({ peer }) => peer.peer.key))
  const others = offered.filter((group) => isOffered(group) && !joined.has(`g${group.id}`))
  if (others.length === 0) return []
  return [
    { kind: 'header', key: 'others', textId: 'sidebar.recents.notMemberDialogs' },
    ...others.map((group): Row => ({ kind: 'join', key: `join-${group.id}`, group })),
  ]
}

/** What was found: first among the conversations, then the contacts, then whatever the service knows. Each peer stands once. */
export function searchRows({
  query,
  dialogs,
  offered,
  contacts,
  found,
  network,
  typeOf,
}: {
  query: string
  dialogs: readonly JsDialog[]
  offered: readonly JsGroup[]
  contacts: readonly JsContact[]
  found: readonly JsPeerResult[]
  /** The network or organisation that is searched alone. */
  network: string | null
  /** The type of a group that was found; undefined for a user. */
  typeOf: (result: JsPeerResult) => string | undefined
}): readonly Row[] {
  const recent = findNames(
    query,
    dialogs.filter(({ type }) => isShown(type)),
    ({ peer }) => peer.title,
  )
  const toJoin = joinRows(
    dialogs,
    fuzzyFilter(query, offered, ({ name }) => [name]),
  )
  const known = new Set([
    ...recent.map(({ peer }) => peer.peer.key),
    ...toJoin.flatMap((row) => (row.kind === 'join' ? [`g${row.group.id}`] : [])),
  ])
  const people = network === null ? findNames(query, contacts, ({ completeName }) => completeName) : []
  const newPeople = people.filter(({ uid }) => !known.has(`u${uid}`))
  for (const { uid } of newPeople) known.add(`u${uid}`)
  const others = closestFirst(
    query,
    found.filter((result) => !known.has(result.peerInfo.peer.key) && isShown(typeOf(result))),
    ({ peerInfo }) => peerInfo.title,
  )

  const section = (textId: string, rows: readonly Row[], name?: string): readonly Row[] =>
    rows.length === 0 ? [] : [{ kind: 'header', key: textId, textId, ...(name && { name }) }, ...rows]
  return [
    ...section(network === null ? 'sidebar.recents.recent' : 'sidebar.recents.searchResults', recent.map(dialogRow), network ?? undefined),
    ...toJoin,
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
