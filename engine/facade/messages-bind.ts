// A conversation's messages as a list that is followed, for programs that don't keep messages themselves.
import type { JsMessage } from '../../api'
import { avatarUses } from '../model/avatar'
import type { Message } from '../model/message'
import type { Peer } from '../model/peer'
import type { ConversationVM } from '../modules/messages/conversation-vm'
import type { PlainContext } from '../plain/context'
import { toMessage } from '../plain/message'
import { type Converter, type DisplayListFilter, JsDisplayList } from '../runtime/storage/display-list'
import type { JsListEngine } from '../runtime/storage/list-engine'
import { isSameLocalDay } from './text/dates'

const SHORT_WITHIN_MS = 600_000

/** How a message stands below the one before it. */
export interface MessageExtra {
  /** The same sender goes on, so the name needn't stand there again. */
  readonly useShort: boolean
  /** The day, above the first message of each. */
  readonly dateDivider: string | null
}

export interface MessageConverter {
  (peer: Peer): Converter<Message, JsMessage, MessageExtra>
  /** Tells which files have got an address since, so that what shows them is made anew. */
  onFiles(listener: (shows: (message: Message) => boolean) => void): () => void
}

export function messageConverter(
  context: PlainContext & { readonly texts: { formatDate(time: number): string } },
  onFiles: (listener: (fileIds: ReadonlySet<bigint>) => void) => () => void,
): MessageConverter {
  const convert = (peer: Peer): Converter<Message, JsMessage, MessageExtra> => ({
    convert: (message) => toMessage(context, message, peer),
    // The newest message comes first, so the one before it in time is the next.
    extra(_, message, earlier) {
      if (!earlier || !isSameLocalDay(earlier.date, message.date)) {
        return { useShort: false, dateDivider: context.texts.formatDate(message.date) }
      }
      return { useShort: earlier.senderId === message.senderId && message.date - earlier.date < SHORT_WITHIN_MS, dateDivider: null }
    },
  })
  return Object.assign(convert, {
    onFiles: (listener: Parameters<MessageConverter['onFiles']>[0]) =>
      onFiles((ids) =>
        listener(({ senderId, content }) => avatarUses(context.user(senderId)?.user.avatar, ids) || ids.has(fileOf(content) ?? 0n)),
      ),
  })
}

function fileOf(content: Message['content']): bigint | undefined {
  if (content.kind === 'sticker') return (content.image512 ?? content.image256)?.reference.fileLocation.fileId
  return 'mimeType' in content && content.source.kind === 'remote' ? content.source.fileReference.fileLocation.fileId : undefined
}

/** Dates are in seconds, as those of messages. */
export type OnMessages = (
  items: readonly JsMessage[],
  extras: readonly (MessageExtra | null)[] | null,
  isLoaded: boolean,
  receiveDate: number,
  readDate: number,
  readByMeDate: number,
) => void

/** Delivers the messages, the newest first, and how far they were read: at `initAll`, and after each change of either. */
export class JsMessagesBind {
  private readonly list: JsDisplayList<Message, JsMessage, MessageExtra>
  private items: readonly JsMessage[] = []
  private extras: readonly (MessageExtra | null)[] | null = null
  private isInited = false
  private isQuiet = true
  private readonly ends: (() => void)[]

  constructor(
    private readonly closure: OnMessages,
    engine: JsListEngine<Message>,
    private readonly state: ConversationVM,
    filter: DisplayListFilter<Message> | null,
    converter: MessageConverter,
    /** The conversation in which the messages stand. */
    peer: Peer,
  ) {
    const onChanged = (items: readonly JsMessage[], extras: readonly (MessageExtra | null)[] | null) => {
      this.items = items
      this.extras = extras
      this.deliver()
    }
    this.list = new JsDisplayList(engine, converter(peer), onChanged, filter ? { filter, stays: () => false } : {})
    engine.bind(this.list)
    const { isLoaded, outReceiveDate, outReadDate, inReadDate } = state
    const told = () => this.deliver()
    this.ends = [
      () => engine.unbind(this.list),
      isLoaded.subscribe(told),
      ...[outReceiveDate, outReadDate, inReadDate].map((date) => date.subscribe(told)),
      converter.onFiles((shows) => this.list.refresh(engine.ordered.filter(shows).map(({ rid }) => rid))),
    ]
  }

  initAll(): void {
    if (this.isInited) throw new Error('Already inited!')
    this.isInited = true
    this.list.fill()
    this.isQuiet = false
    this.deliver()
  }

  unbind(): void {
    this.isQuiet = true
    for (const end of this.ends.splice(0)) end()
  }

  private deliver(): void {
    if (this.isQuiet) return
    const { isLoaded, outReceiveDate, outReadDate, inReadDate } = this.state
    const seconds = [outReceiveDate, outReadDate, inReadDate].map((date) => date.get() / 1000) as [number, number, number]
    this.closure(this.items, this.extras, isLoaded.get(), ...seconds)
  }
}
