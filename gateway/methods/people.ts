/*
 * Handles the caller's own profile, his contacts, the search for people and groups, and blocks. A
 * change is checked, written to the users or relations table, then passed to own, whose result
 * goes into the answer; ownProfile and ownLook also name the people who are to hear of it. A row
 * of relations holds what one user keeps about another: contact flag, known number, local name and
 * block. The statements therefore set their own columns and leave the rest alone, and setContact
 * runs before setLocalName, which needs the row to exist.
 */
import { createHash } from 'node:crypto'
import { eitherWay, searchFor, searchText } from '../../api/search'
import { Seq, UserExtResponse } from '../../engine/schema/answers'
import { encode } from '../../engine/schema/codec'
import { PeerSearch } from '../../engine/schema/search'
import { Avatar, AvatarImage, type FileLocation, type MapValueItem, PeerSearchResult } from '../../engine/schema/structs'
import * as update from '../../engine/schema/updates'
import * as rpc from '../../engine/schema/users'
import { own, positionOf, tell, tellMe, type Update } from '../changes'
import { type GroupRow, groupsThatFit, isOpenTo, MET, memberOf, metBy } from '../groups'
import { on } from '../handlers'
import {
  extOf,
  findUser,
  fullUser,
  isName,
  namedUser,
  notEndless,
  outPeersOf,
  readAvatar,
  readMap,
  type UserRow,
  userNamed,
  usersSeenBy,
  whoKnows,
  whoLooks,
  withEntry,
  writeMap,
} from '../people'
import { phonesLike } from '../phones'
import { type Context, refuse, type Service } from '../service'
import { listed } from '../store'

/** Names that stand for one user or one group in links and searches. */
export const PUBLIC_NAME = /^[a-z][a-z0-9_]{3,31}$/i

/**
 * Users and groups share one space of names, so both tables are asked. The caller's own nick
 * counts as taken too; editNick has to compare with it before asking.
 */
export const isNameTaken = (service: Service, name: string): boolean =>
  service.store.get('SELECT 1 FROM users WHERE nick = ?1 UNION ALL SELECT 1 FROM groups WHERE short_name = ?1', name) !== undefined

/** One picture serves all sizes. */
export function avatarFrom(context: Context, location: FileLocation): Avatar {
  // Without a file the request ends here, before any caller has written something. The size comes
  // from the found file, while 640 by 640 is stated for each picture, whatever its real measures.
  const file = context.service.files.find(location.fileId, location.accessHash) ?? refuse('FILE_NOT_FOUND')
  const image = AvatarImage({ fileLocation: location, width: 640, height: 640, fileSize: file.size })
  return Avatar({ smallImage: image, largeImage: image, fullImage: image })
}

// ---- The own profile --------------------------------------------------------------------------------------------------

/** A change of the own profile: everybody who knows the user hears of it. */
const ownProfile = (context: Context, change: Update) => own(context, change, whoKnows(context.service, context.me))
/**
 * The about text and the avatar take this path: they go to the circle that whoLooks yields, not to
 * the one of whoKnows.
 */
const ownLook = (context: Context, change: Update) => own(context, change, whoLooks(context.service, context.me))

const editName = on(rpc.EditName, (context, request) => {
  // A surname of blanks is trimmed to empty text and then becomes undefined, so it counts as
  // having none.
  const [name, surname] = [request.name.trim(), request.surname?.trim() || undefined]
  // Without a surname the name is tested a second time in its place, so a missing surname can't
  // cause a refusal by itself.
  if (!isName(name) || !isName(surname ?? name)) refuse('NAME_INVALID')
  context.store.run('UPDATE users SET name = ?, surname = ? WHERE id = ?', name, surname, context.me)
  return Seq(ownProfile(context, update.UserNameChanged({ uid: context.me, name, surname })))
})

const editNick = on(rpc.EditNickName, (context, request) => {
  const nickname = request.nickname?.trim() || undefined
  const present = findUser(context.service, context.me)!.nick
  // With the nick "Kaveh" and a request for "kaveh" both are equal in lower case, so the tests are
  // skipped and just the spelling changes; otherwise the user's own row could make the name look
  // busy. An undefined nickname takes the nick away and needs no test either.
  if (nickname !== undefined && nickname.toLowerCase() !== present?.toLowerCase()) {
    if (!PUBLIC_NAME.test(nickname)) refuse('NICKNAME_INVALID')
    if (isNameTaken(context.service, nickname)) refuse('NICKNAME_BUSY')
  }
  context.store.run('UPDATE users SET nick = ? WHERE id = ?', nickname, context.me)
  return Seq(ownProfile(context, update.UserNickChanged({ uid: context.me, nickname })))
})

/** It goes out with the name, in every answer that names somebody. */
const LONGEST_EXT = 20_000

/**
 * Serves AddMyExt and RemoveMyExt; the latter passes no entry, which also frees it from the limit
 * on length.
 */
function changeMyExt(context: Context, key: string, entry?: MapValueItem) {
  // What the organisation says of somebody stands in profiles and in forms.
  if (key.startsWith('admin_')) refuse('NO_PERMISSION')
  // The column holds all entries as one encoded value, so a change of one key reads the whole map
  // and writes it back.
  const ext = withEntry(readMap(findUser(context.service, context.me)!.ext), key, entry)
  // Taking one away is always allowed: earlier there was no limit.
  if (entry && (writeMap(ext)?.length ?? 0) > LONGEST_EXT) refuse('SETTINGS_TOO_LONG')
  // The limit above applies to the whole encoded map, not to the new entry: a short entry is
  // refused when it takes the map past 20,000. A map for which writeMap gives undefined counts as
  // length 0.
  const stored = writeMap(ext)
  context.store.run('UPDATE users SET ext = ? WHERE id = ?', stored, context.me)
  // Others and the answer get what extOf makes of the stored value, so both show the same thing.
  const shown = extOf({ ext: stored })
  return UserExtResponse({ ...ownProfile(context, update.UserExtChanged({ uid: context.me, ext: shown })), ext: shown })
}

// ---- Contacts ---------------------------------------------------------------------------------------------------------

const setContact = (context: Context, other: number, isContact: boolean, hasNumber = false): void =>
  void context.store.run(
    `INSERT INTO relations (user, other, is_contact, has_number) VALUES (?1, ?2, ?3, ?4)
     ON CONFLICT DO UPDATE SET is_contact = ?3, has_number = max(has_number, ?4)`,
    ...[context.me, other, isContact, hasNumber],
  )

/**
 * The order by id matters: getContacts hashes the list as text, and another order would give
 * another hash for the same contacts.
 */
const contactsOf = ({ store, me }: Context): number[] =>
  store.all<{ other: number }>('SELECT other FROM relations WHERE user = ? AND is_contact = 1 ORDER BY other', me).map((row) => row.other)

const getContacts = on(rpc.GetContacts, (context, request) => {
  const ids = contactsOf(context)
  // Contacts 3 and 12 are hashed as the text "3,12", in lower-case hex; the client has to build
  // the same text from its own list. Only ids go in, so a contact's new name doesn't make the list
  // count as changed.
  const isNotChanged = request.contactsHash === createHash('sha256').update(ids.join(',')).digest('hex')
  // An empty list of users means "keep what you have" when isNotChanged is set, and "no contacts"
  // when it isn't.
  return rpc.GetContacts.answer({ users: isNotChanged ? [] : usersSeenBy(context.service, context.me, ids), isNotChanged })
})

/**
 * A plain UPDATE: when no row of relations joins the two users, it changes nothing and reports
 * nothing. Both callers run setContact first, which makes the row.
 */
const setLocalName = (context: Context, other: number, name: string | undefined, surname: string | undefined): void =>
  void context.store.run(
    'UPDATE relations SET name = ?, surname = ? WHERE user = ? AND other = ?',
    ...[notEndless(name, 255), notEndless(surname, 255), context.me, other],
  )

const editLocalName = on(rpc.EditUserLocalName, (context, request) => {
  const other = namedUser(context, request).id
  // Blank text becomes undefined and stands for no local name. The person still becomes a contact
  // below.
  const [name, surname] = [request.name.trim() || undefined, request.surname?.trim() || undefined]
  // Has to be read before setContact, after which the answer would be yes for everybody.
  const wasContact = contactsOf(context).includes(other)
  // Giving somebody a local name makes him a contact as well, and makes sure of the row that
  // setLocalName updates.
  setContact(context, other, true)
  setLocalName(context, other, name, surname)
  // Two screens ask for this and apply different changes from the answer; the real ones go to all devices.
  const position = own(context, update.EmptyUpdate({}))
  tellMe(context, update.UserLocalNameChanged({ uid: other, localName: name, localSurname: surname }))
  // Somebody who was a contact already needs no second entry in the list; his devices hear of the
  // new name alone.
  if (!wasContact) tellMe(context, update.ContactsAdded({ uids: [other] }))
  return Seq(position)
})

const importContacts = on(rpc.ImportContacts, (context, request) => {
  const { service, store, me } = context
  const found: number[] = []
  // Entries after the first hundred are passed over without a notice, so a longer address book has
  // to come in several requests.
  for (const { phoneNumber, name, surname } of request.phones.slice(0, 100)) {
    // One written number can stand for several stored forms, so the candidates from phonesLike go
    // in as a JSON list. The caller himself and deleted users never match.
    const user = store.get<UserRow>(
      'SELECT * FROM users WHERE phone IN (SELECT value FROM json_each(?)) AND is_deleted = 0 AND id != ?',
      ...[listed(phonesLike(context, phoneNumber)), me],
    )
    // A number that nobody has is skipped silently; the client learns of the found ones only.
    if (!user) continue
    // The number is known here, so has_number is set. The max() in setContact keeps it set when a
    // later call passes false.
    setContact(context, user.id, true, true)
    // An entry without a name leaves an earlier local name as it is.
    if (name) setLocalName(context, user.id, name, surname)
    found.push(user.id)
  }
  // With nobody found there is no change to announce, so the answer carries the present position
  // and no update is made.
  if (found.length === 0) return rpc.ImportContacts.answer(positionOf(service, me))
  return rpc.ImportContacts.answer({ ...own(context, update.ContactsAdded({ uids: found })), users: usersSeenBy(service, me, found) })
})

/**
 * The text a search runs over: local name, own name and nick. The names need ?? '' because a
 * template would write "null" into the text, which a search could then find; join already turns a
 * null nick into nothing.
 */
export const namesOf = (row: UserRow & { local_name: string | null; local_surname: string | null }): string =>
  [eitherWay(`${row.local_name ?? ''} ${row.local_surname ?? ''}`), eitherWay(`${row.name} ${row.surname ?? ''}`), row.nick].join(' ')

/** People by the name one knows them under; strangers only by their exact nickname or number. */
function findPeople(context: Context, query: string): number[] {
  const { service, store, me } = context
  const text = searchText(query).trim().replace(/^@/, '')
  if (text === '') return []
  const isFound = searchFor(text)
  // Candidates are people with a row of relations, with a private dialog, or met in a group. A
  // removed contact stays among them, because removal clears a flag and keeps the row. The LEFT
  // JOIN lets those without a row through, with null local names.
  const names = store.all<UserRow & { local_name: string | null; local_surname: string | null }>(
    `SELECT users.*, r.name AS local_name, r.surname AS local_surname FROM users LEFT JOIN relations r ON r.user = ?1 AND r.other = users.id
     WHERE is_deleted = 0 AND users.id IN (SELECT other FROM relations WHERE user = ?1 UNION SELECT peer FROM dialogs WHERE user = ?1 AND is_group = 0
       UNION SELECT user FROM members WHERE ${MET})`,
    ...metBy(service, me),
  )
  // The match runs here and not in the statement because isFound is a function of this program and
  // covers several names at once.
  const matching = names.filter((row) => isFound(namesOf(row)))
  // Strangers come in here, by the full nick or number. The caller can find himself this way, too;
  // SearchContacts takes him out afterwards.
  const exact = store.all<{ id: number }>(
    'SELECT id FROM users WHERE is_deleted = 0 AND (nick = ?1 OR phone IN (SELECT value FROM json_each(?2)))',
    text,
    listed(phonesLike(context, text)),
  )
  // Exact hits stand first so that the cut at 50 can't drop them, and the Set removes people found
  // both ways: exact [7] and matching [3, 7] give [7, 3].
  return [...new Set([...exact, ...matching].map((row) => row.id))].slice(0, 50)
}

const searchPeers = on(PeerSearch, (context, request) => {
  const { service, store, me } = context
  // Conditions other than text are dropped, and several texts are joined into one query. A request
  // without text therefore ends in the empty answer below.
  const query = request.query.flatMap((condition) => (condition.$ === 'SearchPieceText' ? [condition.query] : [])).join(' ')
  const text = searchText(query).trim().replace(/^@/, '')
  if (text === '') return PeerSearch.answer({})
  const isFound = searchFor(text)
  const people = findPeople(context, query)
  // The statement only narrows the choice to groups with a public name, own groups and those
  // opened through a parent; memberOf or isOpenTo then decides for each match. The cut at 50 comes
  // after that, so groups the caller may not see take up no places.
  const groups = store
    .all<GroupRow>(
      `SELECT * FROM groups WHERE is_deleted = 0 AND (short_name IS NOT NULL OR id IN (SELECT grp FROM members WHERE user = ?1)
        OR (access_in_parent = 1 AND parent IN (SELECT grp FROM members WHERE user = ?1)))`,
      me,
    )
    .filter((row) => isFound(`${row.title} ${row.short_name ?? ''}`) && (memberOf(service, row.id, me) || isOpenTo(service, row, me)))
    .slice(0, 50)
    .map((row) => row.id)
  const result = (type: 'PRIVATE' | 'GROUP') => (id: number) => PeerSearchResult({ peer: { $: 'Peer', type, id } })
  // Splits the found groups into those sent in full and those merely named. The search results
  // list the ids of both.
  const known = groupsThatFit(service, me, groups)
  return PeerSearch.answer({
    searchResults: [...people.map(result('PRIVATE')), ...groups.map(result('GROUP'))],
    users: usersSeenBy(service, me, people),
    groups: known.groups,
    groupOutPeers: known.named,
  })
})

// ---- Blocks -----------------------------------------------------------------------------------------------------------

function block(context: Context, peer: { uid: number; accessHash: bigint }, isBlocked: boolean) {
  const uid = namedUser(context, peer).id
  if (uid === context.me) refuse('USER_INVALID')
  // The upsert touches is_blocked alone, so a contact flag or local name survives blocking and
  // unblocking.
  context.store.run(
    'INSERT INTO relations (user, other, is_blocked) VALUES (?1, ?2, ?3) ON CONFLICT DO UPDATE SET is_blocked = ?3',
    context.me,
    uid,
    isBlocked,
  )
  // SubscribeToOnline looks for blocks just when a watch begins, so a watch that already runs has
  // to be dealt with at this point.
  if (isBlocked) context.service.presence.hide('user', context.me, uid)
  else {
    const { me, service } = context
    const { about, avatar } = findUser(service, me)!
    // Of what has changed since he was told nothing.
    tell(service, [uid], update.UserAboutChanged({ uid: me, about: about ?? undefined }))
    tell(service, [uid], update.UserAvatarChanged({ uid: me, avatar: readAvatar(avatar) }))
  }
  // No circle of others is passed to own here, unlike with the changes of the profile.
  return Seq(own(context, isBlocked ? update.UserBlocked({ uid }) : update.UserUnblocked({ uid })))
}

/**
 * Binds the requests to their handlers; short ones are written in place.
 */
export const peopleMethods = [
  editName,
  editNick,
  on(rpc.EditAbout, (context, request) => {
    const about = notEndless(request.about?.trim() || undefined)
    context.store.run('UPDATE users SET about = ? WHERE id = ?', about, context.me)
    return Seq(ownLook(context, update.UserAboutChanged({ uid: context.me, about })))
  }),
  on(rpc.EditMyPreferredLanguages, (context, request) => {
    const { preferredLanguages } = request
    // The list is stored as JSON text, so the 255 cover its brackets, quotes and commas as well.
    context.store.run('UPDATE users SET languages = ? WHERE id = ?', notEndless(JSON.stringify(preferredLanguages), 255), context.me)
    return Seq(own(context, update.UserPreferredLanguagesChanged({ uid: context.me, preferredLanguages })))
  }),
  on(rpc.EditAvatar, (context, request) => {
    // Runs before the write, so a missing file leaves the old avatar in place.
    const avatar = avatarFrom(context, request.fileLocation)
    context.store.run('UPDATE users SET avatar = ? WHERE id = ?', encode(Avatar, avatar), context.me)
    return rpc.EditAvatar.answer({ ...ownLook(context, update.UserAvatarChanged({ uid: context.me, avatar })), avatar })
  }),
  on(rpc.RemoveAvatar, (context) => {
    context.store.run('UPDATE users SET avatar = NULL WHERE id = ?', context.me)
    // An update without an avatar stands for its removal.
    return Seq(ownLook(context, update.UserAvatarChanged({ uid: context.me })))
  }),
  on(rpc.AddMyExt, (context, request) => changeMyExt(context, request.ext.key, request.ext)),
  on(rpc.RemoveMyExt, (context, request) => changeMyExt(context, request.key)),
  on(rpc.LoadFullUsers, (context, request) =>
    rpc.LoadFullUsers.answer({
      fullUsers: request.userPeers.slice(0, 200).flatMap((peer) => {
        const user = userNamed(context, peer)
        // Peers that can't be resolved are left out, so the answer may be shorter than the request
        // and has to be matched by id, not by place.
        return user ? [fullUser(context.service, context.me, user)] : []
      }),
    }),
  ),
  getContacts,
  on(rpc.AddContact, (context, request) => {
    const { id, phone } = namedUser(context, request)
    // The caller's word isn't enough for has_number: the number he sends must fit the one stored
    // for that user. A missing number is looked up as 0.
    setContact(context, id, true, phone !== null && phonesLike(context, request.phoneNumber ?? 0n).includes(phone))
    return Seq(own(context, update.ContactsAdded({ uids: [id] })))
  }),
  on(rpc.RemoveContact, (context, request) => {
    const { id } = namedUser(context, request)
    // Clears the flag only. The row stays with its local name, and max() in setContact keeps
    // has_number.
    setContact(context, id, false)
    return Seq(own(context, update.ContactsRemoved({ uids: [id] })))
  }),
  editLocalName,
  importContacts,
  on(rpc.SearchContacts, (context, request) =>
    rpc.SearchContacts.answer({
      userPeers: outPeersOf(
        context.service,
        findPeople(context, request.request).filter((id) => id !== context.me),
      ),
    }),
  ),
  searchPeers,
  on(rpc.BlockUser, (context, request) => block(context, request.peer, true)),
  on(rpc.UnblockUser, (context, request) => block(context, request.peer, false)),
  on(rpc.LoadBlockedUsers, (context) => {
    const rows = context.store.all<{ other: number }>('SELECT other FROM relations WHERE user = ? AND is_blocked = 1', context.me)
    return rpc.LoadBlockedUsers.answer({
      userPeers: outPeersOf(
        context.service,
        rows.map((row) => row.other),
      ),
    })
  }),
]
