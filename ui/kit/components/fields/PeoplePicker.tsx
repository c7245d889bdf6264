import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { isTouch } from '../../hooks/layout'
import { CloseIcon } from '../../icons'
import { cutOff } from '../../text/cut-off'
import { EmojiText } from '../../text/EmojiText'
import { useKitTexts } from '../../texts'
import { Avatar } from '../Avatar'
import { cx } from '../cx'
import { SearchBar } from '../SearchBar'
import { SkeletonRows } from '../Skeleton'
import { Spinner } from '../Spinner'
import { VirtualList } from '../VirtualList'
import { Tick } from './choices'
import { FieldFrame, type FieldProps, useField } from './field'
import { PersonMark, useShared } from './PersonMark'

/** A person or group that can be picked. The key tells users from groups of the same number: "u12", "g12". */
export interface PickablePeer {
  key: string
  title: string
  avatar?: string | null
  placeholder?: string | null
  disabled?: boolean
}

export interface PeoplePage {
  peers: readonly PickablePeer[]
  /** Hand it back for the next page; null after the last. */
  next: unknown
}

export interface PeoplePickerProps extends FieldProps<readonly PickablePeer[]> {
  load: (search: string, cursor: unknown) => PeoplePage | Promise<PeoplePage>
  /** Picking another one replaces the first. */
  isSingle?: boolean
  /** Height of the list in px; without it the picker fills its place. */
  height?: number
}

/** Search, chips of the chosen, and a list that loads page by page while it is scrolled. */
export function PeoplePicker({ load, isSingle, height, ...props }: PeoplePickerProps) {
  const text = useKitTexts()
  const { frame } = useField(props)
  const [search, setSearch] = useState('')
  const [peers, setPeers] = useState<readonly PickablePeer[] | null>(null)
  const [isBusy, setBusy] = useState(false)
  const cursor = useRef<unknown>(null)
  const request = useRef(0)
  const latest = useRef(load)
  latest.current = load

  const more = useCallback(async (typed: string, isFirst: boolean) => {
    const mine = isFirst ? ++request.current : request.current
    setBusy(true)
    try {
      const page = await latest.current(typed, isFirst ? null : cursor.current)
      if (mine !== request.current) return // an answer to an older search
      cursor.current = page.next
      setPeers((known) => {
        const before = isFirst || !known ? [] : known
        const keys = new Set(before.map(({ key }) => key))
        return [...before, ...page.peers.filter(({ key }) => !keys.has(key))]
      })
    } catch (error) {
      console.warn('People could not be loaded', error)
      if (mine === request.current) setPeers((known) => known ?? [])
    } finally {
      if (mine === request.current) setBusy(false)
    }
  }, [])

  useEffect(() => {
    const timer = setTimeout(() => void more(search, true), search ? 200 : 0)
    return () => clearTimeout(timer)
  }, [search, more])

  const isShared = useShared(useMemo(() => (peers ?? []).map(({ title }) => title), [peers]))
  const chosen = new Set(props.value.map(({ key }) => key))
  const toggle = (peer: PickablePeer) => {
    if (chosen.has(peer.key)) props.onChange(props.value.filter(({ key }) => key !== peer.key))
    else props.onChange(isSingle ? [peer] : [...props.value, peer])
  }
  const now = useRef({ chosen, toggle })
  now.current = { chosen, toggle }
  const takeFirst = async () => {
    if (!search.trim()) return
    try {
      // The list may still show what was searched before.
      const [first] = (await load(search, null)).peers
      if (!first || first.disabled) return
      if (!now.current.chosen.has(first.key)) now.current.toggle(first)
      setSearch((typed) => (typed === search ? '' : typed))
    } catch (error) {
      console.warn('Nobody could be found', error)
    }
  }
  return (
    <FieldFrame {...frame} className={cx('min-h-0 flex-1', props.className)}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: catches the key of the field inside */}
      <div
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.nativeEvent.isComposing || !(event.target instanceof HTMLInputElement)) return
          // Chooses the first one found. In a form it would also send the form.
          event.preventDefault()
          void takeFirst()
        }}
      >
        <SearchBar
          value={search}
          onChange={setSearch}
          placeholder={props.placeholder}
          // A phone's keyboard would cover the people.
          autoFocus={props.autoFocus && !isTouch()}
          testId={props.testId}
        />
      </div>
      {peers === null ? (
        <SkeletonRows count={5} />
      ) : (
        <div className="mt-2 flex min-h-40 flex-1" style={height ? { height, flex: 'none' } : undefined}>
          <VirtualList
            // What another search finds is shown from its beginning.
            key={search}
            items={peers}
            keyOf={({ key }) => key}
            rowHeight={60}
            aria-label={frame.name ?? text('search')}
            onEndReached={() => {
              if (cursor.current && !isBusy) void more(search, false)
            }}
            footer={
              isBusy ? (
                <div className="flex justify-center py-3">
                  <Spinner label={text('loading')} />
                </div>
              ) : (
                peers.length === 0 && <div className="py-10 text-center text-sm text-typo-secondary">{text('nothingFound')}</div>
              )
            }
          >
            {(peer) => (
              <button
                type="button"
                aria-pressed={chosen.has(peer.key)}
                disabled={peer.disabled || props.disabled}
                onClick={() => toggle(peer)}
                data-testid={`peer-${peer.key}`}
                className="flex h-full w-full select-none items-center gap-3 rounded-lg px-2 text-start outline-offset-[-2px] hover:bg-background-backgroundLight disabled:opacity-45"
              >
                <Avatar src={peer.avatar} name={peer.title} placeholder={peer.placeholder ?? undefined} />
                <span className="flex min-w-0 flex-1 flex-col">
                  <bdi className={cx(cutOff(peer.title), 'text-sm text-typo-primary')}>
                    <EmojiText text={peer.title} />
                  </bdi>
                  <PersonMark
                    peerKey={peer.key}
                    isShared={isShared(peer.title)}
                    className="w-fit max-w-full truncate text-typo-secondary text-xs"
                  />
                </span>
                <Tick isOn={chosen.has(peer.key)} className={cx(isSingle && 'rounded-full')} />
              </button>
            )}
          </VirtualList>
        </div>
      )}
      {!isSingle && <ChosenPeers peers={[...props.value].reverse()} onRemove={toggle} />}
    </FieldFrame>
  )
}

/**
 * The chosen ones, the latest first. Their line stands below the list, and is there from the beginning: above it, or growing, it would push
 * the next person away from under the finger.
 */
export const ChosenPeers = ({ peers, onRemove }: { peers: readonly PickablePeer[]; onRemove: (peer: PickablePeer) => void }) => (
  <div
    className="flex h-13 shrink-0 items-center gap-1.5 overflow-x-auto *:shrink-0 pointer-coarse:no-scrollbar"
    data-testid="chosen-people"
  >
    {peers.map((peer) => (
      <PeerChip key={peer.key} peer={peer} onRemove={() => onRemove(peer)} />
    ))}
  </div>
)

/** A chosen person, with a way to take the choice back. */
export function PeerChip({ peer, onRemove }: { peer: PickablePeer; onRemove?: () => void }) {
  const text = useKitTexts()
  return (
    <span className="inline-flex h-8 max-w-48 items-center gap-1.5 rounded-full bg-background-backgroundLight ps-1 pe-1 text-sm">
      <Avatar src={peer.avatar} name={peer.title} placeholder={peer.placeholder ?? undefined} size="xxs" />
      <span dir="auto" className={cx('min-w-0 truncate', !onRemove && 'pe-2')}>
        <EmojiText text={peer.title} />
      </span>
      {onRemove && (
        <button
          type="button"
          aria-label={`${text('remove')} ${peer.title}`}
          onClick={onRemove}
          className="flex size-6 shrink-0 items-center justify-center rounded-full hover:bg-background-backgroundDark"
        >
          <CloseIcon color="secondary" className="w-4" />
        </button>
      )}
    </span>
  )
}
