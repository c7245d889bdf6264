import type { ComponentType } from 'react'
import type { UiContent, UiContentKind } from '../../../../app/messages/content'
import type { UiMessage } from '../../../../app/messages/message'
import { ListIcon } from '../../../kit/icons'
import { AlbumMessageView } from '../../media/Album'
import { AdminCard } from './Admin'
import type { CardData } from './data'
import { TaskCard } from './Task'
import { TimeTrackMessageView } from './TimeTrack'
import { TransactionMessageView, TransactionPicture } from './Transaction'
import { VoucherMessageView } from './Voucher'

interface Card {
  /** What such an item is called, as a text id. Without one its own title has to say it. */
  nameId?: string
  /** Without one the item shows by its name and title. */
  View?: ComponentType<{ data: CardData; message?: UiMessage }>
  /** Stands beside the pinned message. */
  Picture?: ComponentType<{ data: CardData }>
  /** Its last line leaves room for the time. */
  endsInLine?: boolean
}

/** How items show in a conversation, by their kind. Others show by their title, if they have one. */
export const CARDS: Readonly<Record<string, Card>> = {
  album: { nameId: 'common.album', View: AlbumMessageView },
  task: { nameId: 'contentTypes.task', View: TaskCard, Picture: () => <ListIcon color="primary" />, endsInLine: true },
  transaction: { nameId: 'contentTypes.transaction', View: TransactionMessageView, Picture: TransactionPicture, endsInLine: true },
  time_track: { nameId: 'compose.timeTrack', View: TimeTrackMessageView },
  voucher: { nameId: 'compose.voucher', View: VoucherMessageView },
  wg_form: { nameId: 'groupTypes.form.name' },
  forwarded_form: { nameId: 'groupTypes.form.name' },
  admin_list: { View: AdminCard, endsInLine: true },
  admin_tag: { View: AdminCard, endsInLine: true },
}

export const cardOf = ({ dataType }: { dataType: string }): Card | undefined =>
  Object.hasOwn(CARDS, dataType) ? CARDS[dataType] : undefined

const KINDS_IN_LINE: readonly UiContentKind[] = ['document', 'voice', 'user', 'contact', 'unsupported', 'servicegroupact']

/** Whether the last line of a content leaves room for the time. */
export const endsInLine = (content: UiContent): boolean =>
  content.content === 'json' ? cardOf(content)?.endsInLine === true : KINDS_IN_LINE.includes(content.content)
