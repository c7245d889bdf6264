/*
 * Shows the way from the course down to the open entry as a list of crumbs, and beside it the
 * steps back and on. Route and outline together give the student, section and item; `neighbours`
 * works out the two steps. Handlers double as state: a crumb without one is the current page, and
 * a step without one is disabled.
 */
import { FormattedMessage, useIntl } from 'react-intl'
import { useUser } from '../../app/peers/live'
import type { Outline } from '../../ui/elements/outline/entries'
import { type Place, usePlace } from '../../ui/elements/outline/place'
import { Button } from '../../ui/kit/components/Button'
import { cx } from '../../ui/kit/components/cx'
import { IconButton } from '../../ui/kit/components/IconButton'
import { useBreakpoint } from '../../ui/kit/hooks/layout'
import { ChevronRightIcon } from '../../ui/kit/icons'
import { EmojiText } from '../../ui/kit/text/EmojiText'
import { neighbours } from './steps'

/** Where one is in the course, and the way on. */
export function Path({ outline }: { outline: Outline }) {
  const { go, studentId, sectionId, itemId } = usePlace()
  const student = useUser(studentId)
  // Joined to every target below, so that moving through the lessons stays with the same student.
  const within: Place = studentId === undefined ? {} : { studentId }
  // Undefined also when the route names an item the outline doesn't hold. Then there is no crumb
  // for it.
  const item = itemId ? outline.byRid.get(itemId) : undefined
  // A lesson that was moved meanwhile stands where it is now.
  const section = outline.byRid.get(item?.sectionId || (itemId ? '' : (sectionId ?? '')))
  // Asks from the place in the route. Keys without a value are left out instead of being passed as
  // undefined.
  const { previous, next } = neighbours(outline, { ...(sectionId && { sectionId }), ...(itemId && { itemId }) })
  // Null stays null, so the end of the course reaches `Step` as a missing handler.
  const open = (place: Place | null) => place && (() => go({ ...within, ...place }))
  return (
    <nav
      className="flex h-12 shrink-0 items-center gap-1 border-dividerBorder border-b bg-background-backgroundPaper px-2 tablet:px-3"
      data-testid="education-header"
    >
      <ol className="flex min-w-0 flex-1 items-center">
        <Crumb onOpen={() => go(within)} isFirst>
          {student ? <EmojiText text={student.completeName} /> : <FormattedMessage id="education.common.list" />}
        </Crumb>
        {section && (
          <Crumb onOpen={item ? () => go({ ...within, sectionId: section.rid }) : undefined}>
            <EmojiText text={section.title} />
          </Crumb>
        )}
        {item && (
          <Crumb>
            <EmojiText text={item.title} />
          </Crumb>
        )}
      </ol>
      {(section || item) && (
        <>
          <Step textId="education.common.previous" open={open(previous)} isBack />
          <Step textId="education.common.next" open={open(next)} />
        </>
      )}
    </nav>
  )
}

/**
 * With `onOpen` it is a button, without it plain text marked as the current page. The section is
 * therefore a link only while an item inside it is open. The first crumb has no divider before it
 * and takes at most a third of the width, which leaves room for the titles.
 */
function Crumb({ onOpen, isFirst, children }: { onOpen?: (() => void) | undefined; isFirst?: boolean; children: React.ReactNode }) {
  return (
    <li className={cx('flex min-w-0 items-center', isFirst && 'max-w-1/3 shrink-0')}>
      {!isFirst && <span className="mx-1 h-4 w-px shrink-0 bg-dividerBorder" />}
      {onOpen ? (
        <button
          type="button"
          onClick={onOpen}
          className="min-w-0 truncate rounded-md px-2 py-1 text-sm text-typo-secondary first-letter:uppercase hover:text-primary"
        >
          <bdi>{children}</bdi>
        </button>
      ) : (
        <span aria-current="page" className="min-w-0 truncate px-2 font-medium text-sm text-typo-primary">
          <bdi>{children}</bdi>
        </span>
      )}
    </li>
  )
}

function Step({ textId, open, isBack }: { textId: string; open: (() => void) | null; isBack?: boolean }) {
  const intl = useIntl()
  const isNarrow = useBreakpoint() === 'mobile'
  const text = intl.formatMessage({ id: textId })
  // The icon points right. Back turns it round when reading from left to right; from right to left
  // it is the other way about, and the arrow for going on is turned.
  const arrow = <ChevronRightIcon className={cx('w-5', isBack ? 'rotate-180 rtl:rotate-0' : 'rtl:rotate-180')} />
  // Shared by both shapes, so the behaviour and the test id don't depend on the width of the
  // screen.
  const shared = { disabled: !open, onPress: () => open?.(), 'data-testid': isBack ? 'education-previous' : 'education-next' }
  if (isNarrow)
    return (
      <IconButton aria-label={text} color="primary" {...shared}>
        {arrow}
      </IconButton>
    )
  // The arrow stands on the side it leads to: before the text for back, behind it for on.
  return (
    <Button size="small" {...shared}>
      {isBack && arrow}
      <span className="inline-block first-letter:uppercase">{text}</span>
      {!isBack && arrow}
    </Button>
  )
}
