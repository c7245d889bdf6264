import { changeFullUser, changeUser, type User } from '../../model/user'
import type { Update } from '../container/update'

/** What the service newly says of a person. Who is online changes no record. */
type UserUpdate = Exclude<
  Extract<Update, { readonly $: `User${string}`; readonly uid: number }>,
  { readonly $: 'UserOnline' | 'UserOffline' | 'UserLastSeen' }
>

/** The person after each update; the very same object when there is nothing new in it. What belongs to a profile that isn't loaded comes with it later. */
const CHANGES: { readonly [Name in UserUpdate['$']]: (user: User, update: Extract<UserUpdate, { readonly $: Name }>) => User } = {
  UserNameChanged: (user, { name, surname }) =>
    user.name === name && user.surname === surname ? user : changeUser(user, { name, surname }),
  UserLocalNameChanged: (user, { localName, localSurname }) =>
    user.localName === localName && user.localSurname === localSurname ? user : changeUser(user, { localName, localSurname }),
  UserNickChanged: (user, { nickname }) => (user.record.nick === nickname ? user : changeUser(user, { nick: nickname })),
  UserAvatarChanged: (user, { avatar }) => changeUser(user, { avatar }),
  UserAboutChanged: (user, { about }) => (user.about === about ? user : changeFullUser(user, { about })),
  UserPreferredLanguagesChanged: (user, { preferredLanguages }) => changeFullUser(user, { preferredLanguages }),
  UserTimeZoneChanged: (user, { timeZone }) => changeFullUser(user, { timeZone }),
  UserContactsChanged: (user, { contactRecords }) => changeFullUser(user, { contactInfo: contactRecords }),
  UserExtChanged: (user, { ext }) => changeFullUser(changeUser(user, { ext }), { ext }),
  UserFullExtChanged: (user, { ext }) => changeFullUser(user, { ext }),
  UserBotCommandsChanged: (user, { commands }) => changeFullUser(user, { botCommands: commands }),
  UserBlocked: (user) => changeFullUser(user, { isBlocked: true }),
  UserUnblocked: (user) => changeFullUser(user, { isBlocked: false }),
  UserVerifiedInfoChanged: (user, { verifiedInfo }) => changeUser(user, { verifiedInfo }),
  UserDeleted: (user) => changeUser(user, { isDeleted: true }),
}

const isOfUser = (update: Update): update is UserUpdate => Object.hasOwn(CHANGES, update.$)

/** The uid that an update of a person's record names; null for all other updates. */
export const changedUid = (update: Update): number | null => (isOfUser(update) ? update.uid : null)

export function changedUser(user: User, update: Update): User {
  if (!isOfUser(update)) return user
  // The name in the table says that the update is of its type.
  const change = CHANGES[update.$] as (user: User, update: UserUpdate) => User
  return change(user, update)
}
