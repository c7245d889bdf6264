import { changeFullUser, changeUser, type User } from '../../model/user'
import type { Update } from '../container/update'

/** The uid that an update of a person's record names; null for all other updates. */
export function changedUid(update: Update): number | null {
  switch (update.$) {
    case 'UserNameChanged':
    case 'UserLocalNameChanged':
    case 'UserNickChanged':
    case 'UserAboutChanged':
    case 'UserAvatarChanged':
    case 'UserTimeZoneChanged':
    case 'UserPreferredLanguagesChanged':
    case 'UserExtChanged':
    case 'UserFullExtChanged':
    case 'UserBotCommandsChanged':
    case 'UserContactsChanged':
    case 'UserBlocked':
    case 'UserUnblocked':
    case 'UserVerifiedInfoChanged':
    case 'UserDeleted':
      return update.uid
    default:
      return null
  }
}

/** The person after the update; the very same object when there is nothing new in it. What belongs to a profile that isn't loaded comes with it later. */
export function changedUser(user: User, update: Update): User {
  switch (update.$) {
    case 'UserNameChanged':
      return user.name === update.name && user.surname === update.surname
        ? user
        : changeUser(user, { name: update.name, surname: update.surname })
    case 'UserLocalNameChanged':
      return user.localName === update.localName && user.localSurname === update.localSurname
        ? user
        : changeUser(user, { localName: update.localName, localSurname: update.localSurname })
    case 'UserNickChanged':
      return user.record.nick === update.nickname ? user : changeUser(user, { nick: update.nickname })
    case 'UserAvatarChanged':
      return changeUser(user, { avatar: update.avatar })
    case 'UserAboutChanged':
      return user.about === update.about ? user : changeFullUser(user, { about: update.about })
    case 'UserPreferredLanguagesChanged':
      return changeFullUser(user, { preferredLanguages: update.preferredLanguages })
    case 'UserTimeZoneChanged':
      return changeFullUser(user, { timeZone: update.timeZone })
    case 'UserContactsChanged':
      return changeFullUser(user, { contactInfo: update.contactRecords })
    case 'UserExtChanged':
      return changeFullUser(changeUser(user, { ext: update.ext }), { ext: update.ext })
    case 'UserFullExtChanged':
      return changeFullUser(user, { ext: update.ext })
    case 'UserBotCommandsChanged':
      return changeFullUser(user, { botCommands: update.commands })
    case 'UserBlocked':
      return changeFullUser(user, { isBlocked: true })
    case 'UserUnblocked':
      return changeFullUser(user, { isBlocked: false })
    case 'UserVerifiedInfoChanged':
      return changeUser(user, { verifiedInfo: update.verifiedInfo })
    case 'UserDeleted':
      return changeUser(user, { isDeleted: true })
    default:
      return user
  }
}
