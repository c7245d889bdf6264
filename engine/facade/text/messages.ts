/*
 * Puts messages into words: a short line for lists and a whole sentence for service messages. Both
 * ways build a text key from the kind of group and the event, choose the variant that suits the
 * performer, and fill in names and values. Changes to a group's title, topic, picture and the like
 * take a path of their own, because channels tell them without the performer's verb form. People
 * are looked up when a sentence needs them, so a user who becomes known later is named from then
 * on.
 */
import type { ServiceContent } from '../../model/content/service'
import type { ContentType, GroupType } from '../../model/enums'
import { displayName, type User } from '../../model/user'
import { logDebug } from '../../runtime/log'
import { fill, type I18n } from './i18n'
import { variantsOf } from './people'

/**
 * What the sentences need to know about people: who "you" is, and the name and sex of others.
 */
export interface People {
  ownUid(): number
  /** Undefined for somebody whom the engine doesn't know yet. */
  user(uid: number): User | undefined
}

/** The texts of service messages stand under a word for each kind of group. */
const KIND_WORDS: Readonly<Record<GroupType, string>> = {
  OTHER: 'groups',
  GROUP: 'groups',
  CHANNEL: 'channels',
  FINANCE: 'finances',
  PROJECT: 'projects',
  WORKGROUP: 'workgroups',
  FORM: 'forms',
  ORGAN: 'groups',
  NETWORK: 'networks',
  MAILBOX: 'groups',
  SIGNAL: 'groups',
  SHOWCASE: 'groups',
  MEETING: 'meetings',
  EXAM: 'exams',
  SURVEY: 'surveys',
  EDUCATION: 'educations',
  SHOP: 'shops',
  FORUM: 'forums',
  WEBCHANNEL: 'webchannels',
  NOTE: 'groups',
}

/** Exactly this Persian text has no person in it, so its verb stays as it is. */
const CHANNEL_CREATED = 'کانال ایجاد شد'

/**
 * What goes into the "{name}" places of a text, by the name in the braces.
 */
type Values = Readonly<Record<string, string | number>>

/** What messages are called in lists, and what service messages say. */
export function createMessageTexts(i18n: I18n, people: People, appName: string) {
  const { getText } = i18n

  /** `aboutUid` is whom it was done to: some languages decline "you". */
  function getTextForUser(uid: number, key: string, aboutUid?: number) {
    // Asked for on each call, not once at creation, so the answer may change while these functions
    // are in use.
    const own = people.ownUid()
    // `getText` tries the bare key before its variants, so "you" counts only where a table has no
    // text under the key itself.
    if (uid === own) return getText(key, ['you'])
    // "thee" goes before the variants for the performer's sex, since the first one found wins.
    // When somebody else removes you, "….kicked.thee" is tried before those.
    return getText(key, [...(aboutUid === own ? ['thee'] : []), ...variantsOf(people.user(uid)?.sex)])
  }

  function formatPerformerName(uid: number): string {
    if (uid === people.ownUid()) return getText('language.referencing.you') ?? ''
    const user = people.user(uid)
    // An unknown performer is only logged; the sentence is still made, with an empty name.
    if (!user) logDebug('I18nEngine.formatPerformerName', `Unable to find user: ${uid}`)
    return user ? displayName(user) : ''
  }

  // The name of the one it was done to. It differs from the performer's name in the word for the
  // user, "thee" instead of "you", and an unknown person isn't logged.
  function formatReferencedName(uid: number): string {
    if (uid === people.ownUid()) return getText('language.referencing.thee') ?? ''
    const user = people.user(uid)
    return user ? displayName(user) : ''
  }

  /** Persian texts end in a verb in the third person; this ending turns it into the second. */
  const inPerson = (uid: number, text: string) =>
    i18n.languageCode === 'fa' && uid === people.ownUid() && text !== CHANNEL_CREATED ? `${text}ید` : text

  // The common path for sentences with a performer. Null means that neither the language nor
  // English has the text, and each caller decides what stands in for it.
  function performed(uid: number, key: string, values: Values, aboutUid?: number): string | null {
    const text = getTextForUser(uid, key, aboutUid)
    // The ending is added before the values go in, because `inPerson` compares the text with its
    // exact template. `values` come last, so a `name` among them would replace the performer's.
    return text === null ? null : fill(inPerson(uid, text), { name: formatPerformerName(uid), ...values })
  }
  // A missing text shows its key, so the line is never null.
  const formatPerformerText = (uid: number, key: string, values: Values = {}, aboutUid?: number) =>
    performed(uid, key, values, aboutUid) ?? key
  // For keys made from message data, where a missing text is to be expected and the key shouldn't
  // show.
  const formatPerformerTextOrEmpty = (uid: number, key: string) => performed(uid, key, {}) ?? ''

  /** Channels say what was changed, not who did it; only a few of their texts name somebody. */
  function formatChannelAwareText(uid: number, key: string, isChannel: boolean, values: Values = {}): string | null {
    // Outside channels this is the common path, but a missing text stays null, so that callers can
    // try another key.
    if (!isChannel) return performed(uid, key, values)
    // The verb gets no ending here, even when the user made the change, as the sentence is not
    // about the performer.
    const text = getTextForUser(uid, key)
    // The name is looked up only if the text has a place for it; otherwise an unknown sender would
    // be logged for nothing. Null and an empty text pass through as they are.
    return text && fill(text, { ...(text.includes('{name}') && { name: formatPerformerName(uid) }), ...values })
  }

  // For texts with a "{title}" place. A missing title leaves the place empty, and a missing text
  // gives an empty line.
  const titled = (key: string, title: string | null) => fill(getText(key) ?? '', { title: title ?? '' })

  /** The line that stands for a message in lists. `text` and `relatedUid` come from the message's summary. */
  function formatContentText(
    senderId: number,
    type: ContentType,
    text: string | null,
    relatedUid: number,
    groupType: GroupType,
  ): string | null {
    const isChannel = groupType === 'CHANNEL'
    // Several kinds share a word: a MEETING reads "content.service.meetings", while both GROUP and
    // OTHER read "content.service.groups".
    const kind = `content.service.${KIND_WORDS[groupType]}`
    const changed = (what: string) => formatChannelAwareText(senderId, `${kind}.${what}`, isChannel)
    // In a channel the person added or removed stands as the performer, so the sender isn't named.
    // If 5 adds 9, a group's text gets 5 as its name, a channel's gets 9.
    const person = isChannel ? relatedUid : senderId
    // The switch has no default: with strict null checks, a new content type without a case is an
    // error when compiling.
    switch (type) {
      case 'TEXT':
      case 'SERVICE':
        return text
      case 'NONE':
        return ''
      case 'DOCUMENT':
        // An empty text counts as missing here, so the general word is used for it too.
        return text || getText('content.document')
      case 'PHOTO':
        return getText('content.photo')
      case 'VIDEO':
        return getText('content.video')
      case 'VOICE':
        return getText('content.audio')
      case 'MUSIC':
        return getText('content.music')
      case 'ANIMATION':
        return getText('content.animation')
      case 'CONTACT':
        return getText('content.contact')
      case 'USER':
        return getText('content.user')
      case 'LOCATION':
        return getText('content.location')
      case 'STICKER':
        return (text ? `${text} ` : '') + getText('content.sticker')
      case 'SERVICE_REGISTERED':
        return formatPerformerText(senderId, 'content.service.registered.compact', { app_name: appName })
      case 'SERVICE_CREATED':
        return formatPerformerText(senderId, `${kind}.created`)
      case 'SERVICE_ADD':
        // The related uid goes in twice: once for the name in the sentence, once so that the
        // "thee" variant is tried when it is the user. In a channel the same user is the
        // performer, and "you" is tried instead.
        return formatPerformerText(person, `${kind}.invited`, { name_added: formatReferencedName(relatedUid) }, relatedUid)
      case 'SERVICE_KICK':
        return formatPerformerText(person, `${kind}.kicked`, { name_kicked: formatReferencedName(relatedUid) }, relatedUid)
      case 'SERVICE_LEAVE':
        return formatPerformerText(senderId, `${kind}.left`)
      case 'SERVICE_JOINED':
        return formatPerformerText(senderId, `${kind}.joined`)
      case 'SERVICE_ARCHIVED':
        // For these two types the summary's text holds the value for "{rid_size}".
        return formatPerformerText(senderId, `${kind}.archived`, { rid_size: text ?? '' })
      case 'SERVICE_UNARCHIVED':
        return formatPerformerText(senderId, `${kind}.unarchived`, { rid_size: text ?? '' })
      case 'SERVICE_TITLE':
        // Unlike the performer's texts, these lines are null when no text is found, not the key.
        return changed('title_changed.compact')
      case 'SERVICE_TOPIC':
        return changed('topic_changed.compact')
      case 'SERVICE_ABOUT':
        return changed('about_changed.compact')
      case 'SERVICE_AVATAR':
        return changed('avatar_changed')
      case 'SERVICE_AVATAR_REMOVED':
        return changed('avatar_removed')
      case 'SERVICE_EXT_CHANGED':
        return changed('ext_changed.compact')
      case 'SERVICE_CALL_ENDED':
        return getText('content.service.calls.ended')
      case 'SERVICE_CALL_MISSED':
        return getText('content.service.calls.missed')
      case 'SERVICE_CALL_STARTED':
        return getText('content.service.calls.started')
      case 'SERVICE_ACT':
        return formatPerformerText(senderId, 'content.service.act')
      case 'TASK':
        return titled('content.task', text)
      case 'TRANSACTION': {
        // Only "0" picks the "in" text; any other value, null included, picks "out".
        const direction = getText(`content.service.finances.transaction_type.${text === '0' ? 'in' : 'out'}`) ?? ''
        return fill(getText('content.transaction') ?? '', { type: direction })
      }
      case 'FORM':
        return formatPerformerText(senderId, 'content.form')
      case 'ADMIN_TAG':
        // The beginning of the summary's text tells the two apart; without a text it is the plain
        // tag.
        return formatPerformerText(senderId, text?.startsWith('CAT') ? 'content.shop_cat' : 'content.admin_tag')
      case 'ADMIN_LIST':
        return titled('content.admin_list', text)
      case 'ADMIN_SOURCE':
        return formatPerformerText(senderId, 'content.admin_source')
      case 'PRESENT':
        return formatPerformerText(senderId, 'content.present')
      case 'LONG_POST':
        return titled('content.longpost', text)
      case 'FORWARDED_FORM':
        return getText('content.forwarded_form')
      case 'TIME_TRACK':
        return getText('content.time_track')
      case 'VOUCHER':
        return titled('content.voucher', text)
      case 'CUSTOM_JSON_MESSAGE':
        // The summary's text is itself the end of the key. "submission" reads
        // "content.exam_submission" in an EXAM and "content.submission" elsewhere; a name without
        // a text gives an empty line.
        return formatPerformerTextOrEmpty(senderId, `content.${text === 'submission' && groupType === 'EXAM' ? 'exam_submission' : text}`)
      case 'UNKNOWN_CONTENT':
        // Null says that there is no line for this message, while NONE gives an empty one.
        return null
    }
  }

  /** The whole sentence of a service message. */
  function formatServiceMessage(senderId: number, content: ServiceContent, groupType: GroupType): string | null {
    const isChannel = groupType === 'CHANNEL'
    const kind = `content.service.${KIND_WORDS[groupType]}`
    // Here the changes may carry their new value, which the short lines for lists leave out.
    const changed = (what: string, values?: Values) => formatChannelAwareText(senderId, `${kind}.${what}`, isChannel, values)
    switch (content.kind) {
      case 'serviceContactRegistered':
        return formatPerformerText(senderId, 'content.service.registered.full', { app_name: appName })
      case 'serviceGroupCreated':
        return formatPerformerText(senderId, `${kind}.created`)
      case 'serviceUserInvited': {
        const { addedUid } = content
        // As in lists, a channel's sentence is about the person added, not about the sender.
        return formatPerformerText(
          isChannel ? addedUid : senderId,
          `${kind}.invited`,
          { name_added: formatReferencedName(addedUid) },
          addedUid,
        )
      }
      case 'serviceUserKicked': {
        const { kickedUid } = content
        // The one removed takes the sender's place in channels, by the same rule as for
        // invitations.
        return formatPerformerText(
          isChannel ? kickedUid : senderId,
          `${kind}.kicked`,
          { name_kicked: formatReferencedName(kickedUid) },
          kickedUid,
        )
      }
      case 'serviceMessageArchived':
        return formatPerformerText(senderId, `${kind}.archived`, { rid_size: content.ridSize })
      case 'serviceMessageUnarchived':
        return formatPerformerText(senderId, `${kind}.unarchived`, { rid_size: content.ridSize })
      case 'serviceUserLeft':
        return formatPerformerText(senderId, `${kind}.left`)
      case 'serviceUserJoined':
        return formatPerformerText(senderId, `${kind}.joined`)
      case 'serviceTitleChanged':
        return changed('title_changed.full', { title: content.newTitle })
      // What was removed has no value to name.
      case 'serviceTopicChanged':
        // An empty topic counts as removed, just like a missing one, and gets the short sentence
        // without a value.
        return content.newTopic ? changed('topic_changed.full', { topic: content.newTopic }) : changed('topic_changed.compact')
      case 'serviceAboutChanged':
        return content.newAbout ? changed('about_changed.full', { about: content.newAbout }) : changed('about_changed.compact')
      case 'serviceAvatarChanged':
        // One event stands for both cases here, whereas lists have a content type for each.
        return changed(content.newAvatar ? 'avatar_changed' : 'avatar_removed')
      case 'serviceCallEnded':
        return getText('content.service.calls.ended')
      case 'serviceCallMissed':
        return getText('content.service.calls.missed')
      case 'serviceCallStarted':
        return getText('content.service.calls.started')
      // Settings of single members end in their uid. Most settings have no text of their own.
      case 'serviceExtChanged':
        // A key "abc12" is looked up as "ext_changed.abc". This works only because `changed` gives
        // null for a missing text; with the key in its place, the general sentence would never be
        // reached.
        return changed(`ext_changed.${content.newExt.key.replace(/\d+$/, '')}`) ?? changed('ext_changed.compact')
      case 'serviceAct':
        return formatPerformerText(senderId, 'content.service.act')
      case 'service':
        // The text that came with the message is shown as it is, without variants or names.
        return content.compatText
    }
  }

  // The caller spreads these two into its own texts object, so their names are part of that
  // interface.
  return { formatContentText, formatServiceMessage }
}
