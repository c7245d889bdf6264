import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useIntl } from 'react-intl'
import { Api, type JsMessageResult } from '../../../api'
import { searchFor } from '../../../api/search'
import { messageSearch } from '../../../app/chat/search'
import { tellFailure } from '../../../app/failures'
import type { UiContent } from '../../../app/messages/content'
import { useStore } from '../../../app/state'
import { commaText, localizeDigits } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { Heard, useHeard } from '../../kit/components/Heard'
import { IconButton } from '../../kit/components/IconButton'
import { PeerAvatar } from '../../kit/components/PeerAvatar'
import { SearchBar } from '../../kit/components/SearchBar'
import { VirtualList, type VirtualListHandle } from '../../kit/components/VirtualList'
import { useLayer } from '../../kit/hooks/layers'
import { ArrowDownIcon, ArrowUpIcon, CloseIcon } from '../../kit/icons'
import { EmojiText } from '../../kit/text/EmojiText'
import { useKitTexts } from '../../kit/texts'
import { useChat } from '../chat-context'
import { summarize, summarizeFound } from '../content/summary'
import { closeMessageSearch, excerpt, MessageSearchShown } from './search'

const ROW = 60
const ROWS = 6
/** As long as the slowest menu needs to fade out. */
const FADE = 300
/** With so many left the next ones are asked for. */
const SOON = 20
const notYet = (error: unknown) => console.warn('More results are asked for again later', error)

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
  const { query, results, count, isSearching, failure } = useStore(messageSearch)
  const panel = useRef<HTMLElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const list = useRef<VirtualListHandle>(null)
  /** The one that was gone to. */
  const [at, setAt] = useState<number | null>(null)
  /** The list makes room for the messages, and is there again where it was. */
  const [isListOpen, setListOpen] = useState(true)
  const backToList = () => {
    setListOpen(true)
    return !isListOpen
  }
  useLayer(true, { close: closeMessageSearch, back: backToList })
  // It belongs to this conversation.
  useEffect(() => closeMessageSearch, [])
  useLayoutEffect(() => {
    // At once, or the first letter would go to the message that is being written.
    field.current?.focus()
    // A menu that led here gives the focus back to its button when it has faded out. A quick hand is among the results by then.
    const isBack = ({ activeElement: now }: Document) => !now?.matches('input, textarea') && !panel.current?.contains(now)
    const timer = setTimeout(() => isBack(document) && field.current?.focus(), FADE)
    // The keyboard stays here, also when the conversation is only just opening.
    chat.toggleAutoFocus(false)
    return () => {
      clearTimeout(timer)
      chat.toggleAutoFocus(true)
    }
  }, [chat])

  useEffect(() => {
    if (at === null) return
    list.current?.reveal(at)
    if (at >= results.length - SOON) messageSearch.findMore().catch(notYet)
  }, [at, results])

  const go = async (index: number) => {
    if (index >= results.length && index < count) await messageSearch.findMore().catch(tellFailure)
    const now = messageSearch.getState()
    const found = now.results[index]
    if (!found || now.query !== query) return
    setAt(index)
    setListOpen(false)
    onOpen(found.rid)
  }
  /** Whoever presses Enter before the results are there gets the first of them, not one for fewer letters. */
  const isAhead = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words, other results
  useEffect(() => {
    if (isSearching) return
    setAt(null)
    if (isAhead.current) void go(0)
    isAhead.current = false
  }, [isSearching])
  const search = (typed: string) => {
    isAhead.current = false
    setAt(null)
    setListOpen(true)
    messageSearch.setQuery(typed)
  }
  const enterList = () => {
    // A hidden row takes no keyboard.
    flushSync(backToList)
    const rows = list.current?.element
    const row = rows?.querySelector(`[aria-posinset="${(at ?? 0) + 1}"]`) ?? rows
    row?.querySelector('button')?.focus()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && isSearching) isAhead.current = true
    else if (event.key === 'Enter') void go(at === null ? 0 : at + 1)
    else if (event.key === 'Escape') closeMessageSearch()
    else if (event.key === 'ArrowDown') enterList()
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  const onListKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Escape') closeMessageSearch()
    // The list has taken it unless this is the first row.
    else if (event.key === 'ArrowUp' && !event.defaultPrevented) field.current?.focus()
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  const summary = ({ sender, content }: JsMessageResult) => `${sender.title}: ${summarize(content as UiContent | null, text)}`
  // Whoever presses an older result while others are on their way may find fewer then.
  const opened = at === null || isListOpen ? undefined : results[at]
  useHeard(
    results.length > 0 &&
      (opened
        ? commaText([localizeDigits(`${at! + 1}/${count}`), summary(opened)])
        : intl.formatMessage({ id: 'search.found' }, { count })),
  )
  const isListShown = query.trim() !== '' && (results.length > 0 || !isSearching)
  return (
    <section
      ref={panel}
      role="search"
      data-testid="message-search"
      className="relative z-20 shrink-0 border-dividerBorder border-b bg-background-backgroundPaper"
    >
      <div className="flex h-13 items-center gap-1 ps-3 pe-1" onKeyDownCapture={onKeyDown}>
        <SearchBar
          ref={field}
          value={query}
          onChange={search}
          onClick={backToList}
          isBusy={isSearching}
          placeholder={text('search.placeholderCurrent')}
          testId="message-search-field"
          className="flex-1"
        />
        {results.length > 0 && (
          <>
            <span dir="ltr" className="px-1 text-typo-secondary text-xs tabular-nums">
              {localizeDigits(at === null ? count : `${at + 1}/${count}`)}
            </span>
            {/* The newest stands first, so older ones lie above it. */}
            <IconButton
              size="small"
              color="secondary"
              aria-label={label('previous')}
              disabled={at === count - 1}
              onPress={() => void go(at === null ? 0 : at + 1)}
            >
              <ArrowUpIcon />
            </IconButton>
            <IconButton size="small" color="secondary" aria-label={label('next')} disabled={!at} onPress={() => void go(at! - 1)}>
              <ArrowDownIcon />
            </IconButton>
          </>
        )}
        <IconButton size="small" color="secondary" aria-label={text('button.close')} tooltip={false} onPress={closeMessageSearch}>
          <CloseIcon />
        </IconButton>
      </div>
      {isListShown && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the keys lead out of the list
        <div
          onKeyDown={onListKeyDown}
          className={cx(
            'absolute inset-x-0 top-full overflow-hidden rounded-b-2xl border-dividerBorder border-t bg-background-backgroundPaper shadow-6',
            !isListOpen && 'invisible',
          )}
        >
          {results.length > 0 ? (
            <div style={{ height: Math.min(results.length, ROWS) * ROW + 8 }} className="flex flex-col py-1">
              <VirtualList
                // What another search finds is shown from its beginning.
                key={query}
                ref={list}
                items={results}
                keyOf={({ rid }) => rid}
                rowHeight={ROW}
                onEndReached={() => void messageSearch.findMore().catch(notYet)}
                testId="message-search-results"
              >
                {(found, index) => (
                  <Row
                    found={found}
                    query={query}
                    isCurrent={index === at}
                    onPress={(isByKey) => {
                      // The next key is for the search again.
                      if (isByKey) field.current?.focus()
                      void go(index)
                    }}
                  />
                )}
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

interface RowProps {
  found: JsMessageResult
  query: string
  /** The last one that was gone to. */
  isCurrent: boolean
  onPress: (isByKey: boolean) => void
}

function Row({ found: { sender, date, content }, query, isCurrent, onPress }: RowProps) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // The engine's contents have the members that a summary reads.
  const [before, match, after] = excerpt(summarizeFound(content as UiContent | null, text, searchFor(query)), query)
  const isOwn = sender.peer.id === Api.getUid()
  return (
    <button
      type="button"
      onClick={({ detail }) => onPress(detail === 0)}
      aria-current={isCurrent || undefined}
      className={cx(
        'flex h-full w-full items-center gap-3 px-4 text-start hover:bg-background-backgroundLight focus-visible:bg-background-backgroundLight',
        isCurrent && 'bg-primary/10',
      )}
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
