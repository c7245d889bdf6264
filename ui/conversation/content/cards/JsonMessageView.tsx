import { useIntl } from 'react-intl'
import type { UiContent } from '../../../../app/messages/content'
import type { UiMessage } from '../../../../app/messages/message'
import { ListIcon } from '../../../kit/icons'
import { EmojiText } from '../../../kit/text/EmojiText'
import { AlbumMessageView } from '../../media/Album'
import { itemTitle } from '../summary'
import { lineOf } from './data'
import { NotSupportedContent } from './people-and-places'
import { ItemHead, TaskCard } from './Task'
import { TimeTrackMessageView } from './TimeTrack'
import { TransactionMessageView } from './Transaction'
import { VoucherMessageView } from './Voucher'

/** An item of a group that carries work, as a card. One of a kind that has none shows by its name. */
export function JsonMessageView({ content, message }: { content: Extract<UiContent, { content: 'json' }>; message?: UiMessage }) {
  const { dataType, data } = content
  const of = message && { message }
  switch (dataType) {
    case 'album':
      return <AlbumMessageView content={content} {...of} />
    case 'transaction':
      return <TransactionMessageView data={data} {...of} />
    case 'time_track':
      return <TimeTrackMessageView data={data} />
    case 'voucher':
      return <VoucherMessageView data={data} {...of} />
    case 'task':
      return <TaskCard data={data} {...of} />
    case 'admin_list':
    case 'admin_tag':
      return (
        <div className="min-w-40 py-1">
          <ItemHead title={lineOf(data.title)} {...of} />
          <div className="text-sm leading-6">{lineOf(data.text)}</div>
        </div>
      )
    default:
      return <NamedItem content={content} />
  }
}

function NamedItem({ content }: { content: Extract<UiContent, { content: 'json' }> }) {
  const intl = useIntl()
  const { kind, title } = itemTitle(content, (id) => intl.formatMessage({ id }))
  if (!title && !kind) return <NotSupportedContent />
  return (
    <div className="flex min-w-[min(12rem,100cqw-6rem)] items-center gap-3 py-1 pe-2">
      <span className="flex size-10 shrink-0 items-center justify-center rounded-lg bg-[color-mix(in_oklab,var(--color-primary)_14%,transparent)] [--icon-color:var(--color-primary)]">
        <ListIcon className="w-5.5" />
      </span>
      <span className="min-w-0">
        {title && kind && (
          <span className="line-clamp-2 block text-(--quiet) text-xs leading-4">
            <EmojiText text={kind} />
          </span>
        )}
        <bdi className="line-clamp-2 block font-medium text-sm leading-5">
          <EmojiText text={title || kind} />
        </bdi>
      </span>
    </div>
  )
}
