import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsMessageResult } from '../../../api'
import { messageSearch } from '../../../app/chat/search'
import type { UiContent } from '../../../app/messages/content'
import { useStore } from '../../../app/state'
import { commaText, localizeDigits } from '../../../app/texts'
import { Heard, useHeard } from '../../kit/components/Heard'
import { IconButton } from '../../kit/components/IconButton'
import { PeerAvatar } from '../../kit/components/PeerAvatar'
import { SearchBar } from '../../kit/components/SearchBar'
import { VirtualList } from '../../kit/components/VirtualList'
import { useLayer } from '../../kit/hooks/layers'
import { ArrowDownIcon, ArrowUpIcon, CloseIcon } from '../../kit/icons'
import { EmojiText } from '../../kit/text/EmojiText'
import { useKitTexts } from '../../kit/texts'
import { useChat } from '../chat-context'
import { summarize } from '../content/summary'
import { closeMessageSearch, excerpt, MessageSearchShown } from './search'

const ROW = 60
const ROWS = 6
/** As long as the slowest menu needs to fade out. */
const FADE = 300

/** Looks for words in the open conversation. A press on what was found leads to it; the arrows go from one to the next. */
export function SearchPanel({ onOpen }: { onOpen: (rid: string) => void }) {
  const isShown = useStore(MessageSearchShown)
  return isShown ? <Panel onOpen={onOpen} /> : null
}

function Panel({ onOpen }: { onOpen: (rid: string) => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const label = useKitTexts()
  const chat = useChat()
  const { query, results, isSearching, failure } = useStore(messageSearch)
  const field = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  /** The one that was gone to; while there is one, the list makes room for the messages. */
  const [at, setAt] = useState<number | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words, other results
  useEffect(() => setAt(null), [results])
  useLayer(true, { close: closeMessageSearch })
  // It belongs to this conversation.
  useEffect(() => closeMessageSearch, [])
  useLayoutEffect(() => {
    // At once, or the first letter would go to the message that is being written.
    field.current?.focus()
    // A menu that led here gives the focus back to its button when it has faded out.
    const timer = setTimeout(() => !document.activeElement?.matches('input, textarea') && field.current?.focus(), FADE)
    // The keyboard stays here, also when the conversation is only just opening.
    chat.toggleAutoFocus(false)
    return () => {
      clearTimeout(timer)
      chat.toggleAutoFocus(true)
    }
  }, [chat])

  const go = (index: number) => {
    const found = results[index]
    if (!found) return
    setAt(index)
    onOpen(found.rid)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Enter') go(at === null ? 0 : at + 1)
    else if (event.key === 'Escape') closeMessageSearch()
    else if (event.key === 'ArrowDown') list.current?.querySelector('button')?.focus()
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  const summary = ({ sender, content }: JsMessageResult) => `${sender.title}: ${summarize(content as UiContent | null, text)}`
  useHeard(
    results.length > 0 &&
      (at === null
        ? intl.formatMessage({ id: 'search.found' }, { count: results.length })
        : commaText([localizeDigits(`${at + 1}/${results.length}`), summary(results[at]!)])),
  )
  const isListShown = at === null && query.trim() !== ''
  return (
    <section
      role="search"
      data-testid="message-search"
      className="relative z-20 shrink-0 border-dividerBorder border-b bg-background-backgroundPaper"
    >
      <div className="flex h-13 items-center gap-1 ps-3 pe-1" onKeyDownCapture={onKeyDown}>
        <SearchBar
          ref={field}
          value={query}
          onChange={messageSearch.setQuery}
          isBusy={isSearching}
          placeholder={text('search.placeholderCurrent')}
          testId="message-search-field"
          className="flex-1"
        />
        {results.length > 0 && (
          <>
            <span dir="ltr" className="px-1 text-typo-secondary text-xs tabular-nums">
              {localizeDigits(at === null ? results.length : `${at + 1}/${results.length}`)}
            </span>
            {/* The newest stands first, so older ones lie above it. */}
            <IconButton
              size="small"
              color="secondary"
              aria-label={label('previous')}
              disabled={at === results.length - 1}
              onPress={() => go(at === null ? 0 : at + 1)}
            >
              <ArrowUpIcon />
            </IconButton>
            <IconButton size="small" color="secondary" aria-label={label('next')} disabled={!at} onPress={() => go(at! - 1)}>
              <ArrowDownIcon />
            </IconButton>
          </>
        )}
        <IconButton size="small" color="secondary" aria-label={text('button.close')} tooltip={false} onPress={closeMessageSearch}>
          <CloseIcon />
        </IconButton>
      </div>
      {isListShown && (results.length > 0 || !isSearching) && (
        <div className="absolute inset-x-0 top-full overflow-hidden rounded-b-2xl border-dividerBorder border-t bg-background-backgroundPaper shadow-6">
          {results.length > 0 ? (
            <div ref={list} style={{ height: Math.min(results.length, ROWS) * ROW + 8 }} className="flex flex-col py-1">
              <VirtualList items={results} keyOf={({ rid }) => rid} rowHeight={ROW} testId="message-search-results">
                {(found, index) => <Row found={found} query={query} onPress={() => go(index)} />}
              </VirtualList>
            </div>
          ) : (
            <p className="whitespace-pre-line px-4 py-5 text-center text-sm text-typo-secondary">
              <Heard>{failure ? text(failure) : intl.formatMessage({ id: 'search.notFound' }, { query })}</Heard>
            </p>
          )}
        </div>
      )}
    </section>
  )
}

function Row({ found: { sender, date, content }, query, onPress }: { found: JsMessageResult; query: string; onPress: () => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // The engine's contents have the members that a summary reads.
  const [before, match, after] = excerpt(summarize(content as UiContent | null, text), query)
  const isOwn = sender.peer.id === Api.getUid()
  return (
    <button
      type="button"
      onClick={onPress}
      className="flex h-full w-full items-center gap-3 px-4 text-start hover:bg-background-backgroundLight focus-visible:bg-background-backgroundLight"
    >
      <PeerAvatar size="xs" name={sender.title} src={sender.avatar} placeholder={sender.placeholder ?? undefined} />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2 text-[0.8125rem] leading-5">
          <bdi className="min-w-0 flex-1 truncate font-medium text-typo-primary">
            {isOwn ? text('you') : <EmojiText text={sender.title} />}
          </bdi>
          <span className="shrink-0 text-typo-secondary text-xs">{localizeDigits(date)}</span>
        </span>
        <bdi className="block truncate text-[0.8125rem] text-typo-secondary leading-5 [--emoji-height:1rem] [--emoji-width:1rem]">
          <EmojiText text={before} />
          {match && <mark className="rounded-xs bg-primary/20 text-typo-primary">{match}</mark>}
          <EmojiText text={after} />
        </bdi>
      </span>
    </button>
  )
}
