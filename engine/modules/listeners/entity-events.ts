import type { Group } from '../../model/group'
import type { Message } from '../../model/message'
import type { Peer } from '../../model/peer'
import type { CollectionData } from '../../schema'
import type { Update } from '../container/update'

/** Dates between which nothing of a history is missing. Null: it ends there. */
export interface Stretch {
  readonly from: number | null
  readonly to: number | null
}

/** What happened to messages, dialogs, groups and history loads, as the interface is told. */
export type EntityEvent =
  /** Messages of a page of history, or new ones from the service, or edited ones. */
  | { readonly kind: 'messageload' | 'messagereceive' | 'messagechange'; readonly messages: readonly Message[] }
  | { readonly kind: 'messagesend' | 'messagesent' | 'messageerror'; readonly message: Message }
  | { readonly kind: 'messagedelete'; readonly rids: readonly bigint[]; readonly dates: readonly number[] }
  /** The service doesn't let the own user delete or archive these. */
  | { readonly kind: 'requestrefused'; readonly rids: readonly bigint[] }
  /** The JSON text of all messages on their way out. */
  | { readonly kind: 'messagepending'; readonly rawPendings: string }
  /** `keepsUnsent`: own messages that the service never got are still there. `comesBack`: the rest will be loaded anew. */
  | { readonly kind: 'dialogdelete'; readonly keepsUnsent: boolean; readonly comesBack: boolean }
  | { readonly kind: 'groupadd' | 'groupchange'; readonly group: Group }
  | { readonly kind: 'dialogsloadprogress'; readonly value: number; readonly maximum: number }
  | { readonly kind: 'dialogsloadcomplete' }
  | {
      readonly kind: 'loadprogress'
      readonly value: number
      readonly maximum: number
      readonly conductorId: bigint | null
      /** What the last page has made whole. */
      readonly stretch: Stretch | null
    }
  | { readonly kind: 'loadcomplete' | 'loadcancel' | 'loadfailed'; readonly conductorId: bigint | null }
  | { readonly kind: 'collectiondataload'; readonly data: readonly CollectionData[]; readonly type: number }
  | {
      readonly kind: 'collectionprogress' | 'collectioncomplete' | 'collectionfailed' | 'collectioncancel'
      readonly rawHistory: string
    }
  | { readonly kind: 'untilspecificcomplete' | 'untilspecificfailed' | 'untilspecificnotfound' }

/** Hears of every event, and of every update before it is applied. */
export interface EntityListener {
  /** The peer is missing for what concerns the dialog list as a whole. */
  onEvent?(peer: Peer | null, event: EntityEvent): void
  onUpdate?(update: Update): void
}
