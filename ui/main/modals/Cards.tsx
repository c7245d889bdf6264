import { type ReactNode, useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { useLocation } from 'react-router'
import { asRead } from '../../../api/direction'
import { peerFromPath } from '../../../app/peers/routes'
import { putAway, ToldStore, tellAgain } from '../../../app/refusals'
import { useStore } from '../../../app/state'
import { capital } from '../../../app/texts'
import { PeerTitle } from '../../elements/PeerTitle'
import { Button } from '../../kit/components/Button'
import { cx } from '../../kit/components/cx'
import { useHeard } from '../../kit/components/Heard'
import { useKeyboardReturn } from '../../kit/hooks/keyboard'
import { WAIT } from '../../kit/page/hands'
import { LongText } from '../../kit/text/LongText'
import { homeOf, type Waiting } from './kept'
import { goOn, WaitingStore } from './waiting'

/**
 * What comes by itself stands here, beside whatever somebody is doing. It takes no key until he goes into it, by a press or by Tab, and leaves
 * the field free that he may be writing in.
 */
export function Cards() {
  const here = peerFromPath(useLocation().pathname)?.key ?? ''
  const told = useStore(ToldStore)
  const waiting = useStore(WaitingStore).filter(({ at }) => !at || at.includes(here))
  useEffect(tellAgain, [])
  return (
    <div
      data-react-aria-top-layer="true"
      className={cx(
        'pointer-events-none fixed inset-x-4 z-[150] flex flex-col items-end gap-2 tablet:start-auto tablet:top-20 tablet:w-88',
        // On a phone the newest conversations stand at the top of their list, and nothing could bring them out from below.
        here ? 'top-30' : 'max-tablet:bottom-36',
      )}
    >
      {told && <Told text={told} />}
      {waiting.map((one) => (
        <Left key={one.place} one={one} here={here} />
      ))}
    </div>
  )
}

interface CardProps {
  /** What screen readers say when it comes. */
  label: string
  testId: string
  answerId: string
  onAnswer: () => void
  children: ReactNode
}

function Card({ label, testId, answerId, onAnswer, children }: CardProps) {
  const intl = useIntl()
  // A press in the moment in which it comes means what lies below.
  const [isSeen, setSeen] = useState(false)
  useEffect(() => {
    const timer = setTimeout(setSeen, WAIT.look, true)
    return () => clearTimeout(timer)
  }, [])
  useHeard(label)
  useKeyboardReturn()
  return (
    <section
      aria-label={label}
      data-testid={testId}
      className={`flex max-h-[40dvh] w-full animate-[pop-in_160ms_ease-out] flex-col rounded-2xl border border-dividerBorder bg-background-backgroundPaper shadow-16 ${isSeen ? 'pointer-events-auto' : ''}`}
    >
      <div className="min-h-0 overflow-y-auto px-4 pt-3 text-sm text-typo-primary leading-6">{children}</div>
      <div className="flex shrink-0 justify-end px-2 pb-2">
        <Button size="small" onPress={onAnswer}>
          {intl.formatMessage({ id: answerId })}
        </Button>
      </div>
    </section>
  )
}

const Told = ({ text }: { text: string }) => (
  <Card label={text} testId="info-modal" answerId="button.ok" onAnswer={putAway}>
    <p className="whitespace-pre-line">
      <LongText text={text} />
    </p>
  </Card>
)

/** Names under which dialogs keep what people call a thing by. */
const CALLED = ['title', 'caption', 'text', 'name', 'description']

/** The first words that somebody has written there, or the name of what he has picked. */
function wordsIn(value: unknown): string {
  if (typeof value !== 'object' || value === null) return ''
  const own = value as Record<string, unknown>
  for (const name of CALLED) if (typeof own[name] === 'string' && own[name].trim()) return own[name].trim()
  for (const one of Object.values(own)) {
    const words = wordsIn(one)
    if (words) return words
  }
  return ''
}

/** Half written. */
function Left({ one, here }: { one: Waiting; here: string }) {
  const intl = useIntl()
  const { written, fields, typed = '' } = one
  const home = homeOf(fields)
  const words = wordsIn([...written.values()].map(({ typed }) => typed)) || typed
  const title = capital(intl.formatMessage({ id: 'dialog.waits' }))
  return (
    <Card label={`${title}: ${words}`} testId="waiting-dialog" answerId="button.continue" onAnswer={() => goOn(one)}>
      <p className="text-typo-secondary">
        {title}
        {home && home !== here && (
          <>
            {' · '}
            <PeerTitle peerKey={home} />
          </>
        )}
      </p>
      <bdi className="line-clamp-2 break-words">{asRead(words)}</bdi>
    </Card>
  )
}
