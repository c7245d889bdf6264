/*
 * Translates the engine's events into plain records for the interface's processors, and decides
 * which processors a peer concerns. Names given by the interface are checked against closed lists
 * first, so the filter compares only known values. One engine event becomes several records, one
 * or none: a batch of messages is spread out, and what has nothing to show yields an empty array.
 * Random ids and conductor ids leave as text. No state is kept here: groups, the own user's id and
 * what content needs come from the context handed in.
 */
import type { EntityEvent, EntityProcessorKind, GroupTypeArg } from '../../api'
import { longText } from '../../api/exact-json'
import { type GroupType, groupTypeCodes } from '../model/enums'
import { type Message, messageJson } from '../model/message'
import { isGroup, type Peer } from '../model/peer'
import { typeOfUpdate, type Update } from '../modules/container/update'
import type { EntityEvent as CoreEvent } from '../modules/listeners/entity-events'
import { toContent } from '../plain/content'
import type { PlainContext } from '../plain/context'
import { toGroup } from '../plain/group'
import { toJsPeer } from '../plain/peer-info'
import { logError } from '../runtime/log'
import { toJson } from '../schema/forms'

/**
 * Typed as a full record, so a kind added to the type doesn't compile until it is listed here.
 * Only the keys are looked at, not the values.
 */
const kinds: Record<EntityProcessorKind, true> = { private: true, group: true, dialog: true, all: true }

/** A name from one of the interface's closed lists, in any letter case. */
function named<Name extends string>(names: Readonly<Record<Name, unknown>>, name: string, cased: string): Name {
  // With `in`, a name such as "constructor" would be found on the prototype and pass. The cased
  // form is what is checked and returned: "Group" is looked up as "group" among the kinds and as
  // "GROUP" among the group types.
  if (!Object.hasOwn(names, cased)) throw new Error(`Enum constant undefined: ${name.toUpperCase()}`)
  return cased as Name
}
export const processorKind = (name: string): EntityProcessorKind => named(kinds, name, name.toLowerCase())
export const groupType = (name: GroupTypeArg): GroupType => named(groupTypeCodes, name, name.toUpperCase())

/** Whether a processor of this kind hears what happens there; without a peer it is the list of conversations that changed. */
export function concerns(context: PlainContext, kind: EntityProcessorKind, type: GroupType | null, peer: Peer | null): boolean {
  if (kind === 'all') return true
  if (!peer) return kind === 'dialog'
  if (!isGroup(peer)) return kind === 'private'
  // A group the context doesn't know has no type and so matches none: its events reach only
  // processors of kind 'all'.
  return kind === 'group' && type !== null && context.group(peer.peerId)?.group.groupType === type
}

/** Calls with oneself, as the service notes them in the conversation with the own user, are no messages. */
const isOwnCall = (context: PlainContext, peer: Peer, { content }: Message): boolean =>
  !isGroup(peer) && peer.peerId === context.ownUid && content.kind.startsWith('serviceCall')

/** An event of the engine as the interface hears it, message by message. One that can't be shown doesn't keep back the others. */
export function toEntityEvents(context: PlainContext, peer: Peer | null, event: CoreEvent): EntityEvent[] {
  // The two switches share no kind. These three are heard only without a peer; with one they fall
  // to the last default and yield nothing, as a message event does that comes without a peer.
  if (!peer) {
    switch (event.kind) {
      case 'dialogsloadprogress':
        return [{ content: event.kind, value: event.value, maximum: event.maximum }]
      case 'dialogsloadcomplete':
        return [{ content: event.kind }]
      case 'messagepending':
        return [{ content: event.kind, rawPendings: event.rawPendings }]
      default:
        return []
    }
  }
  const at = { peer: toJsPeer(peer) }
  const about = (message: Message) => ({ ...at, senderId: message.senderId, rid: longText(message.rid) })
  const contentOf = ({ content, senderId }: Message) => toContent(context, content, senderId, peer)
  const whole = (content: 'messageload' | 'messagereceive' | 'messagesend' | 'messagechange', messages: readonly Message[]) =>
    messages.flatMap((message): EntityEvent[] => {
      // Covers only what is made at once, above all the raw JSON. `message` is a getter: content
      // that fails to convert throws later, in the code that reads it. Each read converts anew,
      // and copying the event by spread is a read too.
      try {
        const event = { content, ...about(message), date: new Date(message.date), rawMessage: messageJson(message) }
        // Made when somebody reads it: the program's own interface takes the record.
        return [Object.defineProperty(event, 'message', { enumerable: true, get: () => contentOf(message) }) as EntityEvent]
      } catch (failure) {
        logError('EntityProcessor', failure)
        return []
      }
    })
  switch (event.kind) {
    // Calls with oneself are left out only here, where messages are loaded or received.
    case 'messageload':
    case 'messagereceive':
      return whole(
        event.kind,
        event.messages.filter((message) => !isOwnCall(context, peer, message)),
      )
    case 'messagechange':
      return whole(event.kind, event.messages)
    case 'messagesend':
      return whole(event.kind, [event.message])
    case 'messagesent':
      // No content goes along: the listener finds the message by the rid it had from
      // 'messagesend'.
      return [{ content: event.kind, ...about(event.message), date: new Date(event.message.date) }]
    case 'messageerror':
      return [{ content: event.kind, ...about(event.message), message: contentOf(event.message) }]
    case 'messagedelete':
      return [{ content: event.kind, ...at, rids: event.rids.map(longText), dates: event.dates.map((date) => new Date(date)) }]
    case 'requestrefused':
      return [{ content: event.kind, ...at, rids: event.rids.map(longText) }]
    case 'dialogdelete':
      return [{ content: event.kind, ...at, keepsUnsent: event.keepsUnsent, comesBack: event.comesBack }]
    case 'groupchange': {
      // Looked up by id, so the interface gets the group as the context has it now, not the one
      // the event carried. If it isn't known there, nothing is told.
      const group = context.group(event.group.gid)
      return group ? [{ content: event.kind, ...at, group: toGroup(context, group) }] : []
    }
    case 'loadprogress': {
      const { value, maximum, conductorId, stretch } = event
      return [{ content: event.kind, ...at, value, maximum, isCollectionData: false, conductorId: longText(conductorId), stretch }]
    }
    case 'loadcomplete':
    case 'loadcancel':
    case 'loadfailed':
      return [{ content: event.kind, ...at, conductorId: longText(event.conductorId) }]
    case 'collectiondataload': {
      // The defaults replace only undefined, so each item leaves with all four keys and with null
      // where the engine had nothing.
      const collectionData = event.data.map(({ id, value = null, parentId = null, type = null }) => ({ id, value, parentId, type }))
      return [{ content: event.kind, ...at, collectionData, type: event.type }]
    }
    case 'collectionprogress':
    case 'collectioncomplete':
    case 'collectionfailed':
    case 'collectioncancel':
      return [{ content: event.kind, rawHistory: event.rawHistory }]
    case 'untilspecificcomplete':
    case 'untilspecificfailed':
    case 'untilspecificnotfound':
      return [{ content: event.kind }]
    default:
      return []
  }
}

export const updateJson = (update: Update): string => toJson(typeOfUpdate(update), update)
