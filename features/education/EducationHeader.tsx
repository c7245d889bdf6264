/*
 * Draws the crumbs above a section or an item, with buttons to the previous and the next step. The
 * place comes from the route and the titles from the outline that is passed in, so the caller
 * decides which entries can be met. Each step and crumb goes through `go` together with `within`,
 * which keeps a teacher in the view of the student he has opened.
 */
import { useIntl } from 'react-intl'
import { useUser } from '../../app/peers/live'
import { capital } from '../../app/texts'
import { Crumbs } from '../../ui/elements/outline/Crumbs'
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
export function EducationHeader({ outline }: { outline: Outline }) {
  const intl = useIntl()
  const { go, studentId, sectionId, itemId } = usePlace()
  const student = useUser(studentId)
  // Spread into every move from here. If it were left out of one, that move would drop the student
  // and lead into the common view.
  const within: Place = studentId === undefined ? {} : { studentId }
  const item = itemId ? outline.byRid.get(itemId) : undefined
  // A lesson that was moved meanwhile stands where it is now.
  const section = outline.byRid.get(item?.sectionId || (itemId ? '' : (sectionId ?? '')))
  const { previous, next } = neighbours(outline, { ...(sectionId && { sectionId }), ...(itemId && { itemId }) })
  // Turns a place into a handler, and no place into null, by which `Step` knows that it has to be
  // disabled. On the first lesson of a course `previous` is null, so that button stays visible but
  // dead.
  const open = (place: Place | null) => place && (() => go({ ...within, ...place }))
  return (
    <Crumbs
      testId="education-header"
      crumbs={[
        {
          name: student ? <EmojiText text={student.completeName} /> : capital(intl.formatMessage({ id: 'education.common.list' })),
          open: () => go(within),
        },
        ...(section ? [{ name: <EmojiText text={section.title} />, open: item && (() => go({ ...within, sectionId: section.rid })) }] : []),
        ...(item ? [{ name: <EmojiText text={item.title} /> }] : []),
      ]}
    >
      {(section || item) && (
        <>
          <Step textId="education.common.previous" open={open(previous)} isBack />
          <Step textId="education.common.next" open={open(next)} />
        </>
      )}
    </Crumbs>
  )
}

/**
 * On mobile the words give way to a bare arrow and remain as its `aria-label`.
 */
function Step({ textId, open, isBack }: { textId: string; open: (() => void) | null; isBack?: boolean }) {
  const intl = useIntl()
  const isNarrow = useBreakpoint() === 'mobile'
  const text = intl.formatMessage({ id: textId })
  const arrow = <ChevronRightIcon className={cx('w-5', isBack && 'rotate-180')} />
  const shared = { disabled: !open, onPress: () => open?.(), 'data-testid': isBack ? 'education-previous' : 'education-next' }
  if (isNarrow)
    return (
      <IconButton aria-label={text} color="primary" {...shared}>
        {arrow}
      </IconButton>
    )
  return (
    <Button size="small" {...shared}>
      {isBack && arrow}
      {capital(text)}
      {!isBack && arrow}
    </Button>
  )
}
