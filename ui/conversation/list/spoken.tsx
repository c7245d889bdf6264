import { useLayoutEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import type { MessageState, UiMessage } from '../../../app/messages/message'
import { newestEvery } from '../../../app/state'
import { commaText } from '../../../app/texts'
import { type KitText, useKitTexts } from '../../kit/texts'
import { summarizePinned } from '../content/summary'

const STATES: Partial<Record<MessageState, KitText>> = {
  pending: 'statePending',
  sent: 'stateSent',
  received: 'stateSent',
  read: 'stateRead',
}

const LONGEST = 300
/** More than this at once are no news but a conversation that was caught up on. */
const MOST = 5
/** Milliseconds between two announcements: a screen reader can't speak faster. */
const SAY_EVERY = 500

const join = (parts: readonly (string | false | null | undefined)[]) => commaText(parts)

/** Who the screen names as its writer: in a channel that is the channel. */
export const writerOf = ({ sender }: UiMessage, group: JsGroup | null) => (group?.type === 'channel' ? group.name : sender.title)

/** A message as a screen reader says it: who, what, when and how far it got. */
export function useSpoken(): (message: UiMessage, state: MessageState, group: JsGroup | null) => string {
  const intl = useIntl()
  const kitText = useKitTexts()
  const text = (id: string) => intl.formatMessage({ id })
  return (message, state, group) => {
    const { content, isOut, date, updateDate } = message
    if (content.content === 'service') return content.text
    const reached = state === 'error' ? text('message.notSent') : STATES[state] && kitText(STATES[state])
    return join([
      isOut ? text('you') : writerOf(message, group),
      summarizePinned(content, text),
      date,
      updateDate !== null && text('message.edited'),
      isOut && reached,
    ])
  }
}

/** Says what others write while the conversation is open. The list itself is silent: scrolling would read it all out. */
export function NewMessages({ messages, group }: { messages: readonly UiMessage[]; group: JsGroup | null }) {
  const intl = useIntl()
  const newest = messages.at(-1)?.rid
  const heard = useRef(newest)
  const live = useRef<HTMLDivElement>(null)
  const say = () => {
    const latest = messages.slice(-MOST - 1)
    const place = latest.findIndex(({ rid }) => rid === heard.current)
    heard.current = newest
    if (place < 0) return
    const said = latest
      .slice(place + 1)
      .filter(({ isOut }) => !isOut)
      .map((message) => {
        const text = summarizePinned(message.content, (id) => intl.formatMessage({ id })).slice(0, LONGEST)
        // What the program says of somebody names them already.
        return message.content.content === 'service' ? text : `${writerOf(message, group)}: ${text}`
      })
    if (said.length > 0 && live.current) live.current.textContent = said.join('\n')
  }
  const latestSay = useRef(say)
  latestSay.current = say
  const [saySoon] = useState(() => newestEvery(SAY_EVERY, () => latestSay.current()))
  // Written at once and by hand: the browser then measures and draws it together with the message.
  useLayoutEffect(() => {
    if (newest !== heard.current) saySoon(null)
  }, [newest, saySoon])
  return <div ref={live} aria-live="polite" className="sr-only" />
}
