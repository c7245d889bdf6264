/*
 * Turns a person's record into separate observable values that screens can subscribe to one by
 * one. A new record goes through `update`, which works out all shown values afresh, passes them to
 * the live ones and then signals once if something differed. Presence and the two contact flags
 * don't come from the record: whoever owns the model sets them directly, and `update` leaves them
 * alone.
 */
import { sameAvatar } from '../../model/avatar'
import { type ContactRecord, displayName, type User } from '../../model/user'
import { type Live, live, refresh } from '../container/live-record'
import { sameEmails, sameLinks, samePhones, type UserEmail, type UserLink, type UserPhone } from '../values/contact-values'
import { sameList, ValueModel } from '../values/value-model'

/** 0: not known yet, 1: online, 2: offline, since `lastSeen` (in seconds) where that is told. */
export interface UserPresence {
  readonly state: 0 | 1 | 2
  readonly lastSeen: number
}

/** What never changes, what no screen needs, and what stands below under another name. */
type Untold = 'record' | 'full' | 'uid' | 'accessHash' | 'isBot' | 'sex' | 'completeName' | 'completeLocalName'

/** What screens show of a person. */
const valuesOf = (user: User) =>
  ({
    name: user.localName ?? user.name,
    surname: user.localSurname ?? user.surname,
    displayName: displayName(user),
    localName: user.localName,
    localSurname: user.localSurname,
    localDisplayName: user.completeLocalName,
    serverName: user.name,
    serverSurname: user.surname,
    serverDisplayName: user.completeName,
    nick: user.nick,
    about: user.about,
    avatar: user.avatar,
    isBlocked: user.isBlocked,
    verifiedInfo: user.verifiedInfo,
    isVerified: user.isVerified,
    isDeleted: user.isDeleted,
    timeZone: user.timeZone,
    phones: of('phone', user, ({ value, title }): UserPhone => ({ number: BigInt(value), title: title ?? '' })),
    emails: of('email', user, ({ value, title }): UserEmail => ({ email: value, title })),
    links: of('web', user, ({ value, title }): UserLink => ({ url: value, title })),
    contactRecords: user.contactRecords,
    botCommands: user.botCommands,
    preferredLanguages: user.preferredLanguages,
    ext: user.ext,
  }) satisfies Record<Exclude<keyof User, Untold>, unknown> & Record<string, unknown>

/**
 * Keeps the order of the contact records; a person without any of that kind gets an empty list.
 */
function of<T>(kind: ContactRecord['kind'], user: User, make: (record: ContactRecord) => T): readonly T[] {
  return user.contactRecords.filter((record) => record.kind === kind).map(make)
}

/**
 * Derived from the function, so an entry added there becomes part of the view model without a
 * second declaration.
 */
type Values = ReturnType<typeof valuesOf>

export interface UserVM extends Live<Values> {
  readonly uid: number
  readonly sex: User['sex']
  readonly isBot: boolean
  readonly isContact: ValueModel<boolean>
  readonly isInPhoneBook: ValueModel<boolean>
  readonly presence: ValueModel<UserPresence>
  /** Told once for each change, whatever it changed. */
  readonly changes: ValueModel<null>
  update(user: User): void
}

/**
 * `known` gives only the starting values of the two flags. Uid, sex and bot flag are copied once
 * and never refreshed.
 */
export function makeUserVM(user: User, known: { isContact: boolean; isInPhoneBook: boolean }): UserVM {
  // The lists of phones, emails and links are built anew on each call, so they are compared by
  // content; by identity they would seem changed at every update.
  const values = live(valuesOf(user), {
    avatar: sameAvatar,
    phones: samePhones,
    emails: sameEmails,
    links: sameLinks,
    contactRecords: sameList<ContactRecord>((a, b) => a.kind === b.kind && a.value === b.value && a.title === b.title),
    botCommands: sameList<User['botCommands'][number]>((a, b) => a.command === b.command && a.description === b.description),
    preferredLanguages: sameList<string>(),
  })
  // The value stays null, so only a republish can tell subscribers anything.
  const changes = new ValueModel(null)
  return {
    ...values,
    uid: user.uid,
    sex: user.sex,
    isBot: user.isBot,
    isContact: new ValueModel(known.isContact),
    isInPhoneBook: new ValueModel(known.isInPhoneBook),
    presence: new ValueModel<UserPresence>({ state: 0, lastSeen: 0 }),
    changes,
    update(next) {
      // The returned object holds the same value models as `values`, so refreshing those reaches
      // its subscribers. The common signal comes after, when the single values are already new.
      if (refresh(values, valuesOf(next))) changes.republish()
    },
  }
}
