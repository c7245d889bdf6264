/*
 * Chooses how a JSON content is drawn. JsonMessageView asks cardOf for the card registered under
 * the content's data type and hands it the raw data; without a View, NamedItem builds a plain icon
 * row from what itemTitle finds.
 */
import { useIntl } from 'react-intl'
import type { UiContent } from '../../../../app/messages/content'
import type { UiMessage } from '../../../../app/messages/message'
import { ListIcon } from '../../../kit/icons'
import { EmojiText } from '../../../kit/text/EmojiText'
import { itemTitle } from '../summary'
import { cardOf } from './cards'
import { NotSupportedContent } from './people-and-places'

/** An item of a group that carries work, as a card. One of a kind that has none shows by its name. */
export function JsonMessageView({ content, message }: { content: Extract<UiContent, { content: 'json' }>; message?: UiMessage }) {
  // Undefined in two cases: the data type has no entry in CARDS, or its entry has no View, as with
  // wg_form, which has just a name id.
  const View = cardOf(content)?.View
  return View ? <View data={content.data} {...(message && { message })} /> : <NamedItem content={content} />
}

function NamedItem({ content }: { content: Extract<UiContent, { content: 'json' }> }) {
  const intl = useIntl()
  const { kind, title } = itemTitle(content, (id) => intl.formatMessage({ id }))
  // One of the two is enough for a row: a lone kind moves into the main line, and the small line
  // above needs both.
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
