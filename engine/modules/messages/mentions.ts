import { callsIn } from '../../../api/mentions'
import { searchText } from '../../../api/search'
import type { MentionFilterResult, TextRange } from '../../model/search-items'
import { displayName, type User } from '../../model/user'
import type { Modules } from '../container/modules'

const MOST = 30

const usersOf = ({ groups, users }: Modules, gid: number): readonly User[] =>
  groups.knownMembers(gid).flatMap((uid) => users.get(uid) ?? [])

/** The members whom a text calls. */
export function mentionsIn(modules: Modules, gid: number, text: string): number[] {
  if (!text.includes('@')) return []
  const members = usersOf(modules, gid)
  const called = new Set(callsIn(text, members).flatMap(({ people }) => people))
  return members.filter((member) => called.has(member)).map(({ uid }) => uid)
}

/** Members to offer for what is typed after "@". Too many help nobody. */
export function findMentions(modules: Modules, gid: number, query: string): readonly MentionFilterResult[] {
  const wanted = searchText(query).trim()
  const members = usersOf(modules, gid).map((user) => ({ user, name: displayName(user) }))
  const found = members
    .toSorted((a, b) => modules.compareNames(a.name, b.name))
    .filter(({ user }) => user.uid !== modules.auth.myUid && !user.isDeleted)
    .flatMap(({ user }) => mentionOf(user, wanted) ?? [])
  return found.length > MOST && wanted ? [] : found
}

function mentionOf(user: User, query: string): MentionFilterResult | null {
  const { uid, nick, completeName, completeLocalName } = user
  const isNick = !!nick
  const primary = nick || completeName
  const second = isNick ? displayName(user) : completeLocalName || undefined
  const found = matches(primary, query)
  const foundInSecond = second === undefined ? undefined : matches(second, query)
  if (query && found.length === 0 && !foundInSecond?.length) return null
  return {
    uid,
    mentionText: isNick ? `@${primary}` : primary,
    // The nick is shown with its "@" before it.
    mentionMatches: isNick ? found.map(({ start, length }) => ({ start: start + 1, length })) : found,
    secondText: second,
    secondMatches: foundInSecond,
    isNick,
  }
}

/** Where a word of the text begins with the query: the first word, and the first of the others. */
function matches(text: string, query: string): TextRange[] {
  if (!query) return []
  const found = [...text.matchAll(/(?<=^|[\s\u200c])\S/g)].flatMap(({ index: start }) => {
    if (!searchText(text.slice(start)).startsWith(query)) return []
    // One letter may be written as two.
    let length = 1
    while (searchText(text.slice(start, start + length)).length < query.length) length++
    return { start, length }
  })
  return [...found.filter(({ start }) => start === 0), ...found.filter(({ start }) => start > 0).slice(0, 1)]
}
