/*
 * Lists the answer sheets of an exam as cards that open the sheet's modal, with a search and a
 * filter on request. The sheets go through several steps: first own or everyone's, then hidden or
 * not, then filter and search over names and sign-up answers. Filter, query and the open search
 * field are state of the list, and the bar only changes them through setters. StatusIcon and
 * UnderWay are exported for the modal of a single sheet, so both places show the same state.
 */
import { useMemo, useState } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../api'
import { usePending } from '../../app/bridge/pending'
import { openModal } from '../../app/modals'
import { isGroupAdmin } from '../../app/peers/group'
import { useUser } from '../../app/peers/live'
import { capital } from '../../app/texts'
import type { FormElement } from '../../ui/elements/form/element'
import { useShownWords } from '../../ui/elements/form/shown-words'
import { cx } from '../../ui/kit/components/cx'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { PersonMark, useShared } from '../../ui/kit/components/fields/PersonMark'
import { IconButton } from '../../ui/kit/components/IconButton'
import { PeerAvatar } from '../../ui/kit/components/PeerAvatar'
import { SearchBar } from '../../ui/kit/components/SearchBar'
import { Spinner } from '../../ui/kit/components/Spinner'
import { VirtualList } from '../../ui/kit/components/VirtualList'
import { useUsers } from '../../ui/kit/hooks/entities'
import { FilterLinesIcon, ListIcon, SearchIcon } from '../../ui/kit/icons'
import { Icon } from '../../ui/kit/icons/Icon'
import { EmojiText } from '../../ui/kit/text/EmojiText'
import { openMenu } from '../../ui/main/menus/menu'
import { definitionOf, type ExamDefinition } from './definition'
import { ExamResultFilter, filterSheets } from './filter'
import { latenessOf } from './scores'
import { ExamAnswerState, type Sheet, useExam } from './sheets'
import { momentText, statusId, takenText } from './texts'
import { Words } from './Words'

/**
 * Has to fit the card's height further down: 4.875rem are 78 pixels at a root size of 16, which
 * leaves 10 between two cards. Change both together.
 */
const ROW = 88
/**
 * One array for all renders, so that an exam without a sign-up form doesn't pass on a new
 * reference each time.
 */
const NO_FORM: readonly FormElement[] = []

/** Answer sheets, the newest first. */
export function ExamSubmissionsList({ group, isOwn, hasFilter }: { group: JsGroup; isOwn: boolean; hasFilter?: boolean }) {
  const intl = useIntl()
  const exam = useExam(group)
  const isAdmin = isGroupAdmin(group)
  const definition = useMemo(() => definitionOf(group), [group])
  // Applies to a person's own sheets as well, so even with isOwn the list can be empty although
  // something was handed in.
  const isHidden = !isAdmin && definition.hidesSubmissions
  const [filter, setFilter] = useState<ExamResultFilter | null>(null)
  const [query, setQuery] = useState('')
  const [isSearching, setSearching] = useState(false)
  // Kept apart from the next list because the text of the empty screen depends on sheets that are
  // hidden.
  const there = exam?.sheets.filter(({ senderId }) => !isOwn || senderId === Api.getUid()) ?? []
  const all = isHidden ? [] : there
  /** Hidden isn't empty: whoever has handed in reads so. */
  const isHandedIn = there.some(({ senderId, status }) => senderId === Api.getUid() && status !== ExamAnswerState.ANSWERING)
  // Someone with several attempts counts once: sheets from 7, 7 and 9 give the senders 7 and 9.
  const senders = [...new Set(all.map(({ senderId }) => senderId))]
  // No colleague can make them up: each has taken part.
  const users = useUsers({ ids: senders, most: senders.length })
  const isShared = useShared(users.map(({ completeName }) => completeName))
  // Serves both the search by name and the check whether a card's name is shared by another
  // participant.
  const names = new Map(users.map(({ id, completeName }) => [id, completeName]))
  const signUps = useShownWords(exam?.sheets, ({ info }) => ({ answers: info }), definition.signUp ?? NO_FORM, isSearching)
  // Meant for a list without a single sheet to show. When merely the filter or the search finds
  // nothing, the bar stays on screen below, so that it can be cleared. All hooks are above, as
  // this return ends the render early.
  if (all.length === 0)
    return (
      <EmptyScreen
        picture={<ListIcon className="w-16" />}
        text={capital(intl.formatMessage({ id: isHandedIn ? 'exam.submission.status.1' : 'modals.examSubmissions.emptyState' }))}
        className="h-full"
      />
    )
  // Closing the search field switches the search off without deleting its text, which is back when
  // the field is opened again.
  const sheets = filterSheets(all, filter, isSearching ? query : '', names, signUps)
  return (
    <div className="flex h-full min-h-0 flex-col">
      {hasFilter && (
        <FilterBar
          filter={filter}
          setFilter={setFilter}
          query={query}
          setQuery={setQuery}
          isSearching={isSearching}
          setSearching={setSearching}
        />
      )}
      {sheets.length === 0 ? (
        <EmptyScreen text={<FormattedMessage id="modals.examSubmissions.filtersNoResults" />} />
      ) : (
        <VirtualList
          // What another search finds is shown from its beginning.
          key={query}
          items={sheets}
          keyOf={({ rid }) => rid}
          rowHeight={ROW}
          header={<div className="h-3" />}
          testId="exam-submissions"
        >
          {(sheet) => (
            <SheetCard sheet={sheet} gid={group.id} definition={definition} isShared={isShared(names.get(sheet.senderId) ?? '')} />
          )}
        </VirtualList>
      )}
    </div>
  )
}

/**
 * Holds no state of its own. The list above needs the same values to pick its sheets, so it owns
 * them and passes the setters down.
 */
function FilterBar({
  filter,
  setFilter,
  query,
  setQuery,
  isSearching,
  setSearching,
}: {
  filter: ExamResultFilter | null
  setFilter: (filter: ExamResultFilter | null) => void
  query: string
  setQuery: (query: string) => void
  isSearching: boolean
  setSearching: (isSearching: boolean) => void
}) {
  const intl = useIntl()
  const { CORRECTED, UNCORRECTED, PASSED, FAILED } = ExamResultFilter
  // The first entry clears the filter and is disabled when none is set. The four states follow as
  // a group of their own, of which at most one is on.
  const commands = [
    { textId: 'exam.submission.clearFilters', isDisabled: filter === null, run: () => setFilter(null) },
    ...[CORRECTED, UNCORRECTED, PASSED, FAILED].map((state, index) => ({
      textId: `exam.submission.filter.${state}`,
      isOn: filter === state,
      startsGroup: index === 0,
      // Choosing the state that is already on takes the filter away again.
      run: () => setFilter(filter === state ? null : state),
    })),
  ]
  return (
    <div className="flex h-12 shrink-0 items-center gap-1 px-5">
      <IconButton
        aria-label={intl.formatMessage({ id: 'button.quickSearch' })}
        color={isSearching ? 'primary' : 'secondary'}
        onPress={() => setSearching(!isSearching)}
        data-testid="exam-search"
      >
        <SearchIcon />
      </IconButton>
      <div className="min-w-0 flex-1">{isSearching && <SearchBar value={query} onChange={setQuery} autoFocus className="h-9" />}</div>
      <IconButton
        aria-label={intl.formatMessage({ id: 'tooltip.toolbar.addFilters' })}
        color={filter === null ? 'secondary' : 'primary'}
        aria-haspopup="menu"
        onPress={(event) => openMenu(event.target, commands)}
        data-testid="exam-filter"
      >
        <FilterLinesIcon />
      </IconButton>
    </div>
  )
}

/**
 * The keys are the names that StatusIcon works out from a sheet; a new name there needs an entry
 * here.
 */
const LOOK = {
  answering: { icon: 'Edit', color: 'secondary' },
  answered: { icon: 'Clock', color: 'warning' },
  passed: { icon: 'Success', color: 'success' },
  failed: { icon: 'CancelCircle', color: 'error' },
} as const

/**
 * adminPassed counts only once the sheet is corrected. One that is handed in with adminPassed
 * false shows the clock and not the sign for failed.
 */
export function StatusIcon({ sheet }: { sheet: Sheet }) {
  const intl = useIntl()
  const { status, adminPassed } = sheet
  // Whatever is neither corrected nor handed in falls through to answering.
  const name =
    status === ExamAnswerState.CORRECTED
      ? adminPassed
        ? 'passed'
        : 'failed'
      : status === ExamAnswerState.ANSWERED
        ? 'answered'
        : 'answering'
  const text = capital(intl.formatMessage({ id: statusId(sheet) }))
  const { icon, color } = LOOK[name]
  return (
    <span role="img" title={text} className="inline-flex">
      <Icon name={icon} color={color} />
    </span>
  )
}

/**
 * The keys also end up in the test ids of the line and the card, so renaming one changes those
 * too.
 */
const UNDER_WAY = { add: 'Add', update: 'Edit', delete: 'Delete' } as const

/**
 * A new sheet counts as being added even when an update is waiting, since nobody has seen an
 * earlier state of it: isNew with "update" gives "add". A pending deletion wins over that, and a
 * sheet that isn't new gives whatever is pending, or undefined.
 */
const useUnderWay = ({ rid, isNew }: Sheet): keyof typeof UNDER_WAY | undefined => {
  const pending = usePending(rid)
  return isNew && pending !== 'delete' ? 'add' : pending
}

/** A line about a new, changed or deleted sheet that is still on its way; nothing otherwise. */
export function UnderWay({ sheet }: { sheet: Sheet }) {
  const kind = useUnderWay(sheet)
  if (!kind) return null
  return (
    <p role="status" className="flex items-center gap-2 text-primary text-sm" data-testid={`exam-pending-${kind}`}>
      <Icon name={UNDER_WAY[kind]} color="primary" className="w-5" />
      <Words id="modals.examSubmissions.pending" />
    </p>
  )
}

/**
 * One row of the list. While a change is on its way, a spinner and the sign for that change take
 * the place of the status icon. The line about the duration appears only once the sheet has an end
 * time.
 */
function SheetCard({
  sheet,
  gid,
  definition,
  isShared,
}: {
  sheet: Sheet
  gid: number
  definition: ExamDefinition
  /** Another participant has the same name. */
  isShared: boolean
}) {
  const intl = useIntl()
  const user = useUser(sheet.senderId)
  const underWay = useUnderWay(sheet)
  // A late sheet drops the word for duration, and what takenText returns stands alone in the
  // warning colour.
  const isLate = latenessOf(definition, sheet) > 0
  // Empty until the person is known; the card keeps its height meanwhile, as that is fixed.
  const name = user?.completeName ?? ''
  return (
    <div className="mx-auto h-[4.875rem] max-w-3xl px-3 tablet:max-w-202 tablet:px-5">
      <button
        type="button"
        data-testid="exam-submission-card"
        onClick={() => openModal('examSubmission', { gid, rid: sheet.rid })}
        className="flex size-full items-center gap-3 rounded-2xl border border-dividerBorder bg-background-backgroundPaper px-4 text-start hover:shadow-2"
      >
        <PeerAvatar size="sm" src={user?.avatar} name={name} placeholder={user?.placeholder} />
        <span className="flex min-w-0 flex-1 flex-col">
          <span className="flex items-baseline gap-2">
            <bdi className="truncate font-medium text-[0.9375rem] text-typo-primary leading-6">
              <EmojiText text={name} />
            </bdi>
            {isShared && <PersonMark peerKey={`u${sheet.senderId}`} isShared className="min-w-12 truncate text-typo-secondary text-xs" />}
          </span>
          <span className="truncate text-typo-secondary text-xs leading-5">{momentText(sheet.startTime)}</span>
          {sheet.endTime !== null && (
            <span className={cx('truncate text-xs leading-4', isLate ? 'text-warning' : 'text-typo-secondary')}>
              {!isLate && `${capital(intl.formatMessage({ id: 'modals.examSubmissions.duration' }))}: `}
              {capital(takenText(definition, sheet))}
            </span>
          )}
        </span>
        {underWay ? (
          <span className="inline-flex items-center gap-1.5" data-testid={`exam-pending-${underWay}`}>
            <Spinner className="text-primary" label={intl.formatMessage({ id: 'modals.examSubmissions.pending' })} />
            <Icon name={UNDER_WAY[underWay]} color="primary" className="w-5" />
          </span>
        ) : (
          <StatusIcon sheet={sheet} />
        )}
      </button>
    </div>
  )
}
