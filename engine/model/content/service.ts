/*
 * Turns a service message into one of the content kinds declared here, chosen by the tag of the
 * message's `ext`. `serviceContent` copies the values that the kind needs, puts the message's text
 * beside them as `compatText`, and hands both to `makeContent` together with `remote(message)`.
 * The choice has a fallback, so a message with an extension that has no case still yields a
 * content that shows its text. `createServiceContent` wraps a bare text in a message and takes the
 * same path.
 */
import * as api from '../../schema'
import { type Avatar, avatarFromApi } from '../avatar'
import { type ContentOf, type Kinds, makeContent, remote } from './content'

/** The message's own text, for clients that don't know its kind. */
interface Compat {
  compatText: string
}

/** What the service tells in a conversation: people coming and going, things changed, calls. */
export interface ServiceKinds {
  /**
   * The fallback kind. It has nothing but the text, so the one-line summary shows that text for
   * it.
   */
  service: Compat
  serviceUserInvited: { addedUid: number } & Compat
  serviceUserKicked: { kickedUid: number } & Compat
  serviceUserLeft: Compat
  serviceUserJoined: Compat
  serviceGroupCreated: Compat
  serviceTitleChanged: { newTitle: string } & Compat
  /**
   * An undefined topic is kept as such here; the summary turns it into an empty line. The same
   * goes for `newAbout`.
   */
  serviceTopicChanged: { newTopic: string | undefined } & Compat
  serviceAboutChanged: { newAbout: string | undefined } & Compat
  /** Without an avatar it was removed. */
  serviceAvatarChanged: { newAvatar: Avatar | undefined } & Compat
  /** Somebody changed an item of a feature group. */
  serviceAct: { who: number; before: string | undefined; after: string | undefined; where: bigint } & Compat
  serviceContactRegistered: Compat
  serviceCallEnded: Compat
  serviceCallMissed: Compat
  serviceCallStarted: Compat
  serviceExtChanged: { newExt: api.MapValueItem } & Compat
  /** `ridSize` messages were archived. */
  serviceMessageArchived: { uid: number; ridSize: number } & Compat
  serviceMessageUnarchived: { uid: number; ridSize: number } & Compat
}
export type ServiceContent = ContentOf<keyof ServiceKinds>

/**
 * A new kind needs an entry in `ServiceKinds`, a case here and one in `summarize`.
 */
export function serviceContent(message: api.ServiceMessage): ServiceContent {
  const { ext, text: compatText } = message
  // Ties each kind to its own fields, so that a missing or foreign field doesn't compile, and
  // gives every result the same `remote(message)`.
  const make = <K extends keyof ServiceKinds>(kind: K, fields: Kinds[K]) => makeContent(kind, fields, remote(message))
  // Without an extension the tag is undefined, which matches no case and ends in the default.
  switch (ext?.$) {
    case 'ServiceExContactRegistered':
      return make('serviceContactRegistered', { compatText })
    case 'ServiceExChangedTitle':
      return make('serviceTitleChanged', { newTitle: ext.title, compatText })
    case 'ServiceExChangedTopic':
      return make('serviceTopicChanged', { newTopic: ext.topic, compatText })
    case 'ServiceExChangedAbout':
      return make('serviceAboutChanged', { newAbout: ext.about, compatText })
    case 'ServiceExChangedAvatar':
      return make('serviceAvatarChanged', { newAvatar: avatarFromApi(ext.avatar), compatText })
    case 'ServiceExGroupCreated':
      return make('serviceGroupCreated', { compatText })
    case 'ServiceExMessageArchived':
      return make('serviceMessageArchived', { uid: ext.uid, ridSize: ext.ridSize, compatText })
    case 'ServiceExMessageUnarchived':
      return make('serviceMessageUnarchived', { uid: ext.uid, ridSize: ext.ridSize, compatText })
    case 'ServiceExUserInvited':
      return make('serviceUserInvited', { addedUid: ext.invitedUid, compatText })
    case 'ServiceExUserKicked':
      return make('serviceUserKicked', { kickedUid: ext.kickedUid, compatText })
    case 'ServiceExUserLeft':
      return make('serviceUserLeft', { compatText })
    case 'ServiceExUserJoined':
      return make('serviceUserJoined', { compatText })
    // Phone calls and meetings share their kinds: after this step nobody can tell from the kind
    // which of the two it was.
    case 'ServiceExPhoneCall':
    case 'ServiceExMeetEnded':
      return make('serviceCallEnded', { compatText })
    case 'ServiceExPhoneMissed':
    // A rejected meeting is told in the same way as a missed phone call.
    case 'ServiceExMeetRejected':
      return make('serviceCallMissed', { compatText })
    case 'ServiceExMeetStarted':
      return make('serviceCallStarted', { compatText })
    case 'ServiceExChangedExt':
      return make('serviceExtChanged', { newExt: ext.ext, compatText })
    case 'ServiceExAct':
      return make('serviceAct', { who: ext.who, before: ext.before, after: ext.after, where: ext.where, compatText })
    // Reached by messages without an extension and by tags that no case names.
    default:
      return make('service', { compatText })
  }
}

export const createServiceContent = (text: string): ServiceContent => serviceContent(api.ServiceMessage({ text }))
