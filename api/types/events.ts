import type { JsContent } from './contents'
import type { JsGroup } from './groups'
import type { JsPeer } from './peers'
import type { JsCollectionItem } from './search'
import type { JsonText, LongText } from './values'

/** Which events a processor wants: those of private peers, of groups of one kind, of the dialog list, or every one. */
export type EntityProcessorKind = 'private' | 'group' | 'dialog' | 'all'

/** Something that happened to messages, dialogs, groups or history loads; `content` names it. */
export type EntityEvent =
  | MessageRecordEvent<'messageload' | 'messagereceive' | 'messagesend' | 'messagechange'>
  | { content: 'messagesent'; peer: JsPeer; senderId: number; date: Date; rid: LongText }
  | { content: 'messageerror'; peer: JsPeer; senderId: number; rid: LongText; message: JsContent | null }
  | { content: 'messagedelete'; peer: JsPeer; rids: readonly LongText[]; dates: readonly Date[] }
  /** The service doesn't let the own user delete or archive these. */
  | { content: 'requestrefused'; peer: JsPeer; rids: readonly LongText[] }
  | { content: 'messagepending'; rawPendings: JsonText }
  /**
   * `keepsUnsent`: only what the service had is gone. Own messages that were never sent stay until the person deletes them. `comesBack`: the
   * rest will be loaded anew.
   */
  | { content: 'dialogdelete'; peer: JsPeer; keepsUnsent: boolean; comesBack: boolean }
  | { content: 'groupchange'; peer: JsPeer; group: JsGroup }
  | { content: 'dialogsloadprogress'; value: number; maximum: number }
  | { content: 'dialogsloadcomplete' }
  | {
      content: 'loadprogress'
      peer: JsPeer
      value: number
      maximum: number
      isCollectionData: false
      conductorId: LongText
      /** The messages between these dates, all of which have been told by now; null for an end of the history. */
      stretch: { from: number | null; to: number | null } | null
    }
  /** `conductorId` is the empty text for a load that was started without one. */
  | { content: 'loadcomplete' | 'loadcancel' | 'loadfailed'; peer: JsPeer; conductorId: LongText }
  | { content: 'collectiondataload'; peer: JsPeer; collectionData: readonly JsCollectionItem[]; type: number }
  | { content: 'collectionprogress' | 'collectioncomplete' | 'collectionfailed' | 'collectioncancel'; rawHistory: JsonText }
  | { content: 'untilspecificcomplete' | 'untilspecificfailed' | 'untilspecificnotfound' }

interface MessageRecordEvent<Kind extends string> {
  content: Kind
  peer: JsPeer
  senderId: number
  date: Date
  rid: LongText
  message: JsContent | null
  /** The whole message record; its `ext` is in the form of the wire. */
  rawMessage: JsonText
}

/** Members that every update carries in its JSON text, beside its own. */
export interface UpdateMembers {
  /** The update's kind, by its header number. */
  headerKey: number
  /** The server's date when the update came as part of a difference, else 0. */
  updateDate: number
  unmappedObjects: unknown
}
