import { useQuery } from '@tanstack/react-query'
import { type KeyboardEvent, type RefObject, useId, useMemo, useState } from 'react'
import { Api, type JsMention } from '../../../api'
import { isGroupPeer, type UiPeer } from '../../../app/peers/peer'
import { insertText } from './caret'
import { firstNamesFirst, type MentionAtCaret, mentionAt } from './mentions'

/** Nobody reads on after this many; a letter more finds the name. */
const MOST = 50
const LOOKED_FOR = 30

const find = (gid: number | null, query: string | undefined): readonly JsMention[] =>
  gid === null || query === undefined ? [] : firstNamesFirst(Api.findMentions(gid, query) ?? []).slice(0, MOST)

/** The members whose names fit what is typed after an "@". */
export function useMentions(field: RefObject<HTMLTextAreaElement | null>, peer: UiPeer | null) {
  const id = useId()
  const [place, setPlace] = useState<MentionAtCaret | null>(null)
  const [index, setIndex] = useState(0)
  /** The "@" for which the list was closed. */
  const [dismissed, setDismissed] = useState<number | null>(null)
  const gid = peer && isGroupPeer(peer) ? peer.id : null
  const query = place?.query
  // Of a large group the engine knows only those who were looked for.
  const { data: lookedFor } = useQuery({
    queryKey: ['mentions', gid, query],
    queryFn: async () => (await Api.loadMembers(gid!, LOOKED_FOR, null, query || null, [])).members.length,
    enabled: gid !== null && query !== undefined && Boolean(Api.getGroup(gid)?.asyncMembers),
  })
  const first = useMemo(() => find(gid, query), [gid, query])
  // Who is found later comes behind those who stand there already: somebody may be choosing one of them.
  const found = useMemo(() => {
    if (!lookedFor) return first
    const shown = new Set(first.map(({ peer }) => peer.peer.key))
    return [...first, ...find(gid, query).filter(({ peer }) => !shown.has(peer.peer.key))].slice(0, MOST)
  }, [first, gid, query, lookedFor])
  const isOpen = found.length > 0 && place?.start !== dismissed
  const active = Math.min(index, found.length - 1)

  const close = () => setPlace(null)
  const choose = (mention: JsMention) => {
    if (!place || !field.current) return
    const { start, query } = place
    close()
    const end = start + 1 + query.length
    // Whoever has no user name is called by the whole one.
    const name = mention.isNick ? mention.mentionText : `@${mention.mentionText}`
    // One blank follows the name, also when there already was one.
    insertText(field.current, `${name} `, { from: start, to: field.current.value[end] === ' ' ? end + 1 : end })
  }

  return {
    id,
    found: isOpen ? found : [],
    active,
    choose,
    close,
    /** Call it when text or caret have changed. */
    look(): void {
      const element = field.current
      if (!element || gid === null) return
      const next = element.selectionStart === element.selectionEnd ? mentionAt(element.value, element.selectionStart) : null
      if (next?.start === place?.start && next?.query === place?.query) return
      setPlace(next)
      setIndex(0)
      if (next?.start !== dismissed) setDismissed(null)
    },
    /** True for a key that the list has taken. */
    onKeyDown(event: KeyboardEvent): boolean {
      if (!isOpen || event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return false
      const mention = found[active]
      if (event.key === 'ArrowDown') setIndex((active + 1) % found.length)
      else if (event.key === 'ArrowUp') setIndex((active + found.length - 1) % found.length)
      else if ((event.key === 'Enter' || event.key === 'Tab') && mention) choose(mention)
      else if (event.key === 'Escape') setDismissed(place?.start ?? null)
      else return false
      event.preventDefault()
      event.stopPropagation()
      return true
    },
    fieldProps: isOpen
      ? { 'aria-controls': id, 'aria-activedescendant': `${id}-${active}`, 'aria-autocomplete': 'list' as const }
      : undefined,
  }
}
