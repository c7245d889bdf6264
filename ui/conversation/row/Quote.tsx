import { useQuery } from '@tanstack/react-query'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import type { UiQuote } from '../../../app/messages/message'
import { isGroupPeer } from '../../../app/peers/peer'
import { Spinner } from '../../kit/components/Spinner'
import { useNavigateKeepSearch } from '../../kit/hooks/router'
import { EmojiText } from '../../kit/text/EmojiText'
import { MessageContent } from '../content/MessageContent'

/** The message that is being answered; a press leads to it. */
export function Quote({ quote, onOpen }: { quote: UiQuote; onOpen: () => void }) {
  return (
    <button
      type="button"
      data-testid="quote"
      data-uncopied=""
      disabled={quote.isRemoved || !quote.content}
      onClick={(event) => {
        event.stopPropagation()
        onOpen()
      }}
      className="my-1 block w-full min-w-0 rounded-md border-(--link) border-s-[3px] bg-[color-mix(in_oklab,var(--link)_8%,transparent)] px-2 py-1 text-start enabled:hover:bg-[color-mix(in_oklab,var(--link)_14%,transparent)]"
    >
      {quote.sender && (
        <bdi className="block truncate font-medium text-[0.8125rem] text-[color-mix(in_oklab,var(--link)_85%,var(--color-text-primary))] leading-[1.125rem]">
          <EmojiText text={quote.sender.title} />
        </bdi>
      )}
      <MessageContent content={quote.isRemoved ? null : quote.content} isSource />
    </button>
  )
}

/** A channel is named itself; from any other group it was one of its people who said it. */
async function sourceName({ peer, sender }: UiQuote): Promise<string> {
  if (peer && isGroupPeer(peer)) {
    const group = Api.getGroup(peer.id) ?? (await Api.loadAndGetGroup(peer.id))
    if (group.type === 'channel') return group.name
  }
  return sender?.title ?? ''
}

/** Where a forwarded message came from. In a discussion it leads to the person. */
export function ForwardedFrom({ quote, isThread }: { quote: UiQuote; isThread: boolean }) {
  const intl = useIntl()
  const navigate = useNavigateKeepSearch()
  const isGroup = isGroupPeer(quote.peer)
  // Who has deleted the account since goes without the name that was stored then.
  const stored = quote.sender?.isDeleted ? '' : quote.senderName
  const { data, isLoading, isError } = useQuery({
    queryKey: ['forward source', quote.rid, quote.sender?.title],
    queryFn: () => sourceName(quote),
    enabled: isGroup && !stored,
    retry: false,
  })
  const name = stored || (isGroup ? data : quote.sender?.title) || ''
  // A channel that the reader isn't in has a name alone.
  const from = isThread ? quote.sender?.peer : quote.peer
  const text = (id: string) => intl.formatMessage({ id })
  if (isLoading)
    return (
      <span className="flex items-center gap-1.5 text-(--quiet) text-[0.8125rem] leading-5">
        {text('message.forwardSource.loading')} <Spinner className="size-2.5 border" />
      </span>
    )
  if (isError) return <span className="block text-[0.8125rem] text-error leading-5">{text('message.forwardSource.error')}</span>
  return (
    <button
      type="button"
      disabled={!from?.id}
      data-testid="forwarded-from"
      onClick={(event) => {
        event.stopPropagation()
        navigate(`/im/${from?.key}`)
      }}
      className="block max-w-full truncate text-start text-(--link) text-[0.8125rem] leading-5 enabled:hover:underline"
    >
      {text('message.forwardedFrom')}
      <bdi className="font-medium">
        <EmojiText text={name} />
      </bdi>
    </button>
  )
}
