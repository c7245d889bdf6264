/*
 * Builds the full plain view of a user from what the context holds: the user, whether it is a
 * contact, and the presence. Names given locally go before the user's own ones, and what is
 * missing becomes null, or an empty list for phones and emails.
 */
import type { JsUser } from '../../api/types'
import { displayName } from '../model/user'
import type { KnownUser, PlainContext } from './context'
import { toExt } from './ext'
import { largeAvatar, placeholder, smallAvatar } from './peer-info'

export function toUser(context: PlainContext, { user, isContact, presence }: KnownUser): JsUser {
  const { texts } = context
  // Keeps the order of the records. Kinds other than the two asked for below don't reach the
  // result.
  const records = (kind: string) => user.contactRecords.filter((record) => record.kind === kind)
  // The names use `||`, so an empty local name also falls back; `??` would show the empty one.
  // `ownName` bypasses the local names.
  return {
    id: user.uid,
    name: user.localName || user.name,
    surname: user.localSurname || user.surname || null,
    completeName: displayName(user),
    ownName: user.completeName,
    nick: user.nick ?? null,
    about: user.about ?? null,
    avatar: smallAvatar(context, user.avatar),
    bigAvatar: largeAvatar(context, user.avatar),
    placeholder: placeholder(user.uid),
    isContact,
    isBot: user.isBot,
    // Bots are always there.
    presence: user.isBot ? texts.getText('presence.bot', []) : texts.formatPresence(presence, user.sex),
    isOnline: user.isBot || presence.state === 1,
    isBlocked: user.isBlocked,
    phones: records('phone').map(({ value, title = '' }) => ({ number: value, title })),
    emails: records('email').map(({ value, title = '' }) => ({ email: value, title })),
    timeZone: user.timeZone ?? null,
    verifiedInfo: user.verifiedInfo ?? null,
    isVerified: user.isVerified,
    isDeleted: user.isDeleted,
    preferredLanguages: user.preferredLanguages,
    ext: toExt(user.ext),
  }
}
