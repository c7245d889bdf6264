/*
 * Reduces a content to a type, one text, one user id and a silent mark, and converts that summary
 * to and from a record for storage. `summarize` picks the type by the content's kind and sometimes
 * by a value inside it. The text isn't always meant for display: for some kinds it is a count, a
 * flag or a keyword. Stored summaries hold the type as a number, so `storeSummary` and
 * `restoreSummary` must use code tables that agree.
 */
import { wordsIn } from '../../../api/read'
import { bool, i32, type Of, str, struct } from '../../schema/codec'
import { type ContentType, contentTypeCodes, contentTypeFromCode } from '../enums'
import type { Content } from './content'
import { AUDIO, fileKindByExtension } from './file-kind'
import { isBegun, isHandingIn } from './json-kinds'

/** A content in one line: its kind and the one value that the line names. */
export interface ContentSummary {
  readonly contentType: ContentType
  readonly text: string
  /**
   * 0 when the line names no user.
   */
  readonly relatedUid: number
  /** No news: it neither lifts a dialog nor makes one. */
  readonly silent: boolean
}

/**
 * The defaults also apply to an argument that is passed as undefined, so an absent topic or
 * description becomes an empty text.
 */
const summary = (contentType: ContentType, text = '', relatedUid = 0, silent = false): ContentSummary => ({
  contentType,
  text,
  relatedUid,
  silent,
})

/**
 * There is no default case: under strict null checks, a new kind without a case fails to compile.
 * A missing content counts as unknown.
 */
export function summarize(content: Content | undefined): ContentSummary {
  switch (content?.kind) {
    case 'text':
      return summary('TEXT', wordsIn({ text: content.text, ext: content.textMessageEx }))
    case 'photo':
      return summary('PHOTO')
    case 'video':
      return summary('VIDEO')
    case 'voice':
      return summary('VOICE')
    case 'animation':
      return summary('ANIMATION')
    case 'document':
      // Audio files come as documents and are told apart by their file extension alone.
      return summary(fileKindByExtension(content.ext) === AUDIO ? 'MUSIC' : 'DOCUMENT')
    case 'location':
      return summary('LOCATION')
    case 'contact':
      return summary('CONTACT')
    case 'user':
      return summary('USER')
    case 'sticker':
      return summary('STICKER')
    case 'serviceContactRegistered':
      return summary('SERVICE_REGISTERED')
    case 'serviceCallEnded':
      return summary('SERVICE_CALL_ENDED')
    case 'serviceCallMissed':
      return summary('SERVICE_CALL_MISSED')
    case 'serviceCallStarted':
      return summary('SERVICE_CALL_STARTED')
    case 'serviceAvatarChanged':
      // The same kind stands for both events; an undefined avatar means that it was removed.
      return summary(content.newAvatar ? 'SERVICE_AVATAR' : 'SERVICE_AVATAR_REMOVED')
    case 'serviceTitleChanged':
      return summary('SERVICE_TITLE', content.newTitle)
    case 'serviceTopicChanged':
      return summary('SERVICE_TOPIC', content.newTopic)
    case 'serviceAboutChanged':
      return summary('SERVICE_ABOUT', content.newAbout)
    case 'serviceGroupCreated':
      return summary('SERVICE_CREATED')
    case 'serviceExtChanged':
      return summary('SERVICE_EXT_CHANGED')
    case 'serviceUserInvited':
      return summary('SERVICE_ADD', '', content.addedUid)
    case 'serviceMessageArchived':
      // The text is the number of messages: a `ridSize` of 3 gives '3'. The user goes into
      // `relatedUid`.
      return summary('SERVICE_ARCHIVED', String(content.ridSize), content.uid)
    case 'serviceMessageUnarchived':
      return summary('SERVICE_UNARCHIVED', String(content.ridSize), content.uid)
    case 'serviceUserKicked':
      return summary('SERVICE_KICK', '', content.kickedUid)
    case 'serviceUserLeft':
      // The one silent summary. Joining, unlike leaving, counts as news.
      return summary('SERVICE_LEAVE', '', 0, true)
    case 'serviceUserJoined':
      return summary('SERVICE_JOINED')
    case 'serviceAct':
      // Handing something in arrives as a service act, yet is summarized under the JSON type with
      // a fixed keyword; here `relatedUid` stays 0, whereas other acts name their user in it.
      return isHandingIn(content) ? summary('CUSTOM_JSON_MESSAGE', 'submission') : summary('SERVICE_ACT', '', content.who)
    case 'service':
      return summary('SERVICE', content.compatText)
    case 'json':
      // An empty content type means that only the description can be shown, so it passes as
      // ordinary text. This has to be tested first, or the line below would give a JSON summary
      // with an empty text.
      if (content.contentType === '') return summary('TEXT', content.contentDescription)
      return summary('CUSTOM_JSON_MESSAGE', isBegun(content) ? 'submission_begun' : content.contentType)
    case 'task':
      return summary('TASK', content._title)
    case 'transaction':
      // The text holds the direction: '1' for OUT, '0' for whatever else.
      return summary('TRANSACTION', content.type === 'OUT' ? '1' : '0')
    case 'wg_form':
      return summary('FORM')
    case 'admin_tag':
      return summary('ADMIN_TAG', content.type)
    case 'admin_list':
      return summary('ADMIN_LIST', content.title)
    case 'admin_source':
      return summary('ADMIN_SOURCE')
    case 'present':
      return summary('PRESENT')
    case 'longpost':
      return summary('LONG_POST', content.title)
    case 'forwarded_form':
      return summary('FORWARDED_FORM')
    case 'time_track':
      return summary('TIME_TRACK')
    case 'voucher':
      return summary('VOUCHER', content.name)
    case 'unsupported':
    case undefined:
      return summary('UNKNOWN_CONTENT')
  }
}

/** For records that keep a summary. */
export const StoredSummary = struct('ContentSummary', { contentType: i32(1), text: str(2), relatedUid: i32(3), silent: bool(4) })
type StoredSummary = Of<typeof StoredSummary>
/**
 * The spread brings the type's name along, so the code must come after it to replace the name.
 */
export const storeSummary = (from: ContentSummary): StoredSummary =>
  StoredSummary({ ...from, contentType: contentTypeCodes[from.contentType] })
/**
 * Going through `summary` builds a plain object of the four fields, without the record's tag.
 */
export const restoreSummary = ({ contentType, text, relatedUid, silent }: StoredSummary): ContentSummary =>
  summary(contentTypeFromCode(contentType), text, relatedUid, silent)
