/*
 * Draws people who can be chosen, and the chips of those who are. PeopleList first turns the flat
 * list of people and captions into rows, then hands them to a virtual list that draws a caption, a
 * line of cells or a single person for each. What is chosen lives in the Selection that the caller
 * passes in: cells, rows and chips read it and call its toggle. Since toggle compares keys, a chip
 * can carry a shortened name and still remove the right person.
 */
import { useMemo } from 'react'
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { Avatar } from '../../kit/components/Avatar'
import { cx } from '../../kit/components/cx'
import { Tick } from '../../kit/components/fields/choices'
import { ChosenPeers, type PickablePeer } from '../../kit/components/fields/PeoplePicker'
import { PersonMark, useShared } from '../../kit/components/fields/PersonMark'
import { Heard } from '../../kit/components/Heard'
import { VirtualList } from '../../kit/components/VirtualList'
import { CheckIcon } from '../../kit/icons'
import { cutOff } from '../../kit/text/cut-off'
import { EmojiText } from '../../kit/text/EmojiText'
import { type Selection, shortName } from './selection'

/** A heading between people. */
export interface Caption {
  /**
   * Also the key of its row, so two captions in one list need different texts.
   */
  caption: string
}

/**
 * One row of the virtual list: a caption, or the people who share a line. Such a line is never
 * empty, because it is made with its first person in it; the row[0]! below rely on that.
 */
type Row = Caption | readonly PickablePeer[]

/**
 * Has to agree with the class grid-cols-3 below, which is written out and doesn't follow this
 * number.
 */
const COLUMNS = 3
/**
 * Works for single items and for finished rows, since neither a person nor an array has a property
 * named caption. A field of that name on PickablePeer would turn people into headings.
 */
const isCaption = (item: PickablePeer | Caption | Row): item is Caption => 'caption' in item

/** People to choose from, as rows or three to a line. Draws only those in sight. */
export function PeopleList({
  people,
  selection,
  isGrid,
  isMember,
  emptyText,
  onEndReached,
  className,
  testId,
}: {
  people: readonly (PickablePeer | Caption)[]
  selection: Selection
  /**
   * Cells know only chosen or not chosen; isMember is asked for rows alone.
   */
  isGrid?: boolean
  /** Belongs already and can't be chosen. */
  isMember?: (key: string) => boolean
  emptyText?: string
  onEndReached?: () => void
  className?: string
  testId?: string
}) {
  const intl = useIntl()
  // Made again when people or isGrid change, so a caller that builds a new array at each render
  // pays for this each time.
  const rows = useMemo(() => {
    const made: Row[] = []
    // The line being filled. It is put into made together with its first person and grows there,
    // so nothing is left over to add after the loop. Seven people in a grid, without captions,
    // give lines of 3, 3 and 1: the fourth and the seventh find a full line and start another.
    // Without isGrid each person gets a line alone.
    let line: PickablePeer[] = []
    for (const item of people) {
      if (isCaption(item)) made.push(item)
      else if (isGrid && line.length > 0 && line.length < COLUMNS) line.push(item)
      else made.push((line = [item]))
    }
    return made
  }, [people, isGrid])
  // Captions are left out, so that a heading that reads like a name doesn't make that name count
  // as shared. The inner memo keeps the array of titles the same until people change.
  const isShared = useShared(useMemo(() => people.flatMap((item) => (isCaption(item) ? [] : item.title)), [people]))
  // The heights are fixed numbers: 124 for a line of the grid, 40 for a caption, 60 for a person,
  // so a caption with four people takes 40 + 4 × 60 = 280. Lines and person rows fill their height
  // with h-full; whoever makes their content taller has to raise the number as well.
  return (
    <VirtualList
      items={rows}
      keyOf={(row) => (isCaption(row) ? row.caption : row[0]!.key)}
      rowHeight={isGrid ? 124 : (row) => (isCaption(row) ? 40 : 60)}
      onEndReached={onEndReached}
      className={className}
      aria-label={intl.formatMessage({ id: 'modals.userSelection.modalTitle' })}
      footer={
        people.length === 0 && (
          <p className="px-4 py-10 text-center text-sm text-typo-secondary">
            <Heard>{capital(emptyText ?? intl.formatMessage({ id: 'modals.userSelection.nothingToShow' }))}</Heard>
          </p>
        )
      }
    >
      {(row) =>
        isCaption(row) ? (
          <p className="px-2 pt-4 font-medium text-typo-secondary text-xs">{row.caption}</p>
        ) : isGrid ? (
          <div className="grid h-full grid-cols-3 gap-1">
            {row.map((person) => (
              <Cell
                key={person.key}
                person={person}
                isShared={isShared(person.title)}
                isChosen={selection.has(person.key)}
                onPress={selection.toggle}
                testId={testId}
              />
            ))}
          </div>
        ) : (
          <PersonRow
            person={row[0]!}
            isShared={isShared(row[0]!.title)}
            isMember={isMember?.(row[0]!.key)}
            isChosen={selection.has(row[0]!.key)}
            onPress={selection.toggle}
            testId={testId}
          />
        )
      }
    </VirtualList>
  )
}

interface PersonProps {
  person: PickablePeer
  /** Another one in the list has the same name. */
  isShared: boolean
  isChosen: boolean
  /**
   * Gets the whole person and not just the key, because the selection keeps persons, and the chips
   * are drawn from them.
   */
  onPress: (person: PickablePeer) => void
  testId?: string
}

/**
 * The negative offset draws the focus outline inside the button, where a parent that clips its
 * content can't cut it off.
 */
const PRESSABLE = 'select-none rounded-xl outline-offset-[-2px] transition-colors hover:bg-background-backgroundLight'

/**
 * Being chosen shows in aria-pressed, in the check on the picture and in the name's weight and
 * colour. Room is scarce here, so the mark that tells namesakes apart appears only for a shared
 * name, whereas PersonRow renders it each time and passes isShared on.
 */
function Cell({ person, isShared, isChosen, onPress, testId }: PersonProps) {
  return (
    <button
      type="button"
      title={person.title}
      aria-pressed={isChosen}
      data-testid={testId}
      onClick={() => onPress(person)}
      className={cx(PRESSABLE, 'flex min-w-0 flex-col items-center gap-1.5 px-1 py-2')}
    >
      <span className="relative flex">
        <Avatar size="lg" src={person.avatar} name={person.title} placeholder={person.placeholder ?? undefined} />
        {isChosen && (
          <span className="absolute -end-0.5 -bottom-0.5 flex size-5.5 animate-[pop-in_120ms_ease-out] items-center justify-center rounded-full bg-primary ring-2 ring-background-backgroundPaper [--icon-color:var(--color-primary-contrast-text)]">
            <CheckIcon className="w-3.5" />
          </span>
        )}
      </span>
      <bdi
        className={cx(
          'line-clamp-2 w-full text-center text-xs [overflow-wrap:anywhere]',
          isChosen ? 'font-medium text-primary' : 'text-typo-primary',
        )}
      >
        <EmojiText text={person.title} />
      </bdi>
      {isShared && (
        <PersonMark peerKey={person.key} isShared className="w-full truncate text-center text-[0.6875rem] text-typo-secondary" />
      )}
    </button>
  )
}

/**
 * A member looks ticked though the selection needn't contain that person: the tick comes from
 * isMember. The button is disabled then, so a press can't reach toggle and add somebody who
 * belongs already.
 */
function PersonRow({ person, isShared, isChosen, isMember, onPress, testId }: PersonProps & { isMember?: boolean }) {
  return (
    <button
      type="button"
      aria-pressed={isChosen || isMember}
      disabled={isMember || person.disabled}
      data-testid={testId}
      onClick={() => onPress(person)}
      className={cx(PRESSABLE, 'flex h-full w-full items-center gap-3 px-2 text-start disabled:bg-transparent')}
    >
      <Avatar size="sm" src={person.avatar} name={person.title} placeholder={person.placeholder ?? undefined} />
      <span className="flex min-w-0 flex-1 flex-col">
        <bdi className={cx(cutOff(person.title), 'text-sm', isMember ? 'text-typo-secondary' : 'text-typo-primary')}>
          <EmojiText text={person.title} />
        </bdi>
        <PersonMark peerKey={person.key} isShared={isShared} className="w-fit max-w-full truncate text-typo-secondary text-xs" />
      </span>
      <Tick isOn={isChosen || Boolean(isMember)} className={cx('rounded-full', isMember && 'opacity-40')} />
    </button>
  )
}

/** The chosen ones, by their short names. */
export const ChosenPeople = ({ selection }: { selection: Selection }) => (
  <ChosenPeers peers={selection.chosen.map((person) => ({ ...person, title: shortName(person.title) }))} onRemove={selection.toggle} />
)
