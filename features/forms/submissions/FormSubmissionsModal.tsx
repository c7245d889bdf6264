/*
 * Lists the submissions of a form, with search and, when all are displayed, tabs, a filter by
 * sender and a selection for deleting. The data narrows in steps on each render: from the stored
 * submissions to those this person is to see, then by tab and sender, then by search. What is
 * drawn, selected and deleted goes by the result of the last step. Pressing a row opens the
 * submission and hands over the state of this list, which can come back as props to restore the
 * same view and place.
 */
import { useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { asRead } from '../../../api/direction'
import { removeItems } from '../../../app/features/items'
import { useUpToDate } from '../../../app/history/up-to-date'
import { countComments } from '../../../app/messages/threads'
import { ask, openModal } from '../../../app/modals'
import { isGroupAdmin } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { beforeAnswer, capital, localizeDigits } from '../../../app/texts'
import { AnswerText } from '../../../ui/elements/form/AnswerText'
import { elementsFor, type FormElement, FormFieldType } from '../../../ui/elements/form/element'
import { FormPlaceContext } from '../../../ui/elements/form/place'
import { useShownWords } from '../../../ui/elements/form/shown-words'
import { MoreComing } from '../../../ui/elements/StillLoading'
import { UnreadBadge } from '../../../ui/elements/UnreadBadge'
import { personOfUser } from '../../../ui/groups/people-selection/selection'
import { Avatar } from '../../../ui/kit/components/Avatar'
import { cx } from '../../../ui/kit/components/cx'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { Tick } from '../../../ui/kit/components/fields/choices'
import { PersonMark, useShared } from '../../../ui/kit/components/fields/PersonMark'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { SearchBar } from '../../../ui/kit/components/SearchBar'
import { Tabs } from '../../../ui/kit/components/Tabs'
import { VirtualList, type VirtualListHandle } from '../../../ui/kit/components/VirtualList'
import { useUsers } from '../../../ui/kit/hooks/entities'
import { CheckboxIcon, DeleteIcon, DoubleCheckIcon, FilterLinesIcon, FormIcon } from '../../../ui/kit/icons'
import { fuzzyFilter } from '../../../ui/kit/text/search'
import { openMenu } from '../../../ui/main/menus/menu'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { useDefinition } from '../definition'
import { type Submission, useSubmissions } from '../forms'
import { Waiting, whenText } from './Sender'
import { useUnseen } from './seen'

/**
 * Height in pixels of the upper part of a row. The row height is computed from it and the part
 * itself is styled with it, so both have to use the same value or rows would overlap or leave
 * gaps.
 */
const HEADER = 76
/** People stand there with their pictures. */
const lineOf = ({ type }: FormElement): number => (type === FormFieldType.USER ? 36 : 26)

/** What was sent with a form: everybody's for its administrators, one's own otherwise. */
export default function FormSubmissionsModal({ isOpen, onClose, gid, displayAll, date, ...view }: DialogProps<'formSubmissions'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const group = useGroup(gid)
  const peer = useMemo(() => groupPeer(gid), [gid])
  const definition = useDefinition(group)
  const isAdmin = isGroupAdmin(group)
  // Both the summary lines and the words for the search come from these, so a field left out for
  // this person can't be found by searching either.
  const elements = useMemo(() => elementsFor(definition.elements, isAdmin), [definition, isAdmin])
  const stored = useSubmissions(peer)
  const isLoading = useUpToDate(peer) === 'loading'
  // Before anything is stored this is an empty list, not `null`, so that the steps below need no
  // special case.
  const all = (stored ?? []).filter(({ senderId }) => displayAll || senderId === Api.getUid())
  const unseen = useUnseen(peer, all)
  // Somebody who has sent several submissions counts once: senders 7, 7 and 9 give 7 and 9.
  const senders = [...new Set(all.map(({ senderId }) => senderId))]
  // No colleague can make them up: each has sent something.
  const users = useUsers({ ids: senders, most: senders.length })
  // A sender may be missing here, so the rows and the search read the user with `?.`.
  const byId = new Map(users.map((user) => [user.id, user]))
  // Where senders share a name, their rows get a `PersonMark` beside it to tell them apart.
  const isShared = useShared(users.map(({ completeName }) => completeName))

  // The props give only the first values of these states. Later changes live here and are handed
  // on when a submission is opened.
  const [tab, setTab] = useState(view.tab ?? 'all')
  const [search, setSearch] = useState(view.search ?? '')
  const [senderId, setSenderId] = useState(view.senderId ?? null)
  // `null` means that no selection is going on, and an empty set that it has begun with nothing
  // ticked. The two differ in what pressing a row does.
  const [selected, setSelected] = useState<ReadonlySet<string> | null>(null)

  // The sender filter applies within the tab, so under the new ones it shows only that sender's
  // new submissions.
  const listed = all.filter((one) => (tab === 'all' || unseen.has(one.rid)) && (senderId === null || one.senderId === senderId))
  // Spaces alone don't count as a search.
  const isSearching = search.trim() !== ''
  // Gets all that is stored and not just what is listed, so changing the tab or the sender doesn't
  // change its input. The words are used only while searching.
  const words = useShownWords(stored, (one) => one, elements, isSearching)
  // Matches the sender's name as well as the answers. If the words of a submission aren't there
  // yet, the name alone decides.
  const found = isSearching
    ? fuzzyFilter(search, listed, (one) => [byId.get(one.senderId)?.completeName, ...(words.get(one) ?? [])])
    : listed
  const summary = elements.filter(({ inSummary }) => inSummary)
  // Only what is both ticked and found. With a, b and c ticked and a search that leaves b and c,
  // just these two are deleted; a stays ticked and counts again once the search is cleared.
  // Submissions that others have deleted drop out the same way.
  const chosen = found.filter(({ rid }) => selected?.has(rid)).map(({ rid }) => rid)

  const remove = async () => {
    // Counted for all chosen submissions at the same time, then added up: 2, 0 and 3 comments give
    // 5 for the question.
    const comments = (await Promise.all(chosen.map((rid) => countComments(peer, rid)))).reduce((sum, count) => sum + count, 0)
    const effects = [['submissions', chosen.length] as const, [chosen.length === 1 ? 'comments' : 'commentsOnThem', comments] as const]
    if (!(await ask('modals.confirm.deleteSubmissions', { effects }))) return
    // `chosen` is the list from when the button was pressed, so it is the same one that was
    // counted, even if submissions arrive while the question is open.
    removeItems(peer, chosen)
    // Leaves the selection altogether rather than keeping an empty one.
    setSelected(null)
  }
  // Offers only people who have sent something in this list, with the current one already
  // selected.
  const chooseSender = () =>
    openModal('userSelection', {
      sections: [
        { id: 'users', tabName: '', type: 'grid', users: users.map((user) => ({ ...personOfUser(user), selected: user.id === senderId })) },
      ],
      modalTitleId: 'modals.formSubmissions.selectSender',
      isSingleSelect: true,
      // The first character of the key is cut off before it becomes a number, so `u42` gives 42.
      // Confirming without a key lifts the filter.
      onConfirmClick: (key) => setSenderId(key ? Number(String(key).slice(1)) : null),
    })
  // Opens the submission, or ticks and unticks it while a selection is going on. The `date` in
  // `list` is what `goOn` later finds the place by.
  const press = ({ rid, date }: Submission) => {
    if (!selected) return openModal('formSubmission', { gid, rid, list: { displayAll, tab, search, senderId, date } })
    // A copy, because React wouldn't notice a change within the same set and the rows would keep
    // their old ticks.
    const next = new Set(selected)
    // `delete` says whether the `rid` was there: if so it is now unticked, if not it gets added.
    if (!next.delete(rid)) next.add(rid)
    setSelected(next)
  }

  // Without a date there is no place to return to, so it counts as done from the start. A ref and
  // not a state, since setting it needs no new render.
  const isPlaced = useRef(date === undefined)
  /** Brings into sight where the person was, with the next one below it. */
  const goOn = (list: VirtualListHandle | null) => {
    // As a ref callback made anew on each render, this is called again each time. It waits until
    // the list has a height, since rows can't be brought into view before, and does its work once,
    // so later renders don't move the list away from where the person scrolled.
    if (isPlaced.current || !list?.element?.clientHeight) return
    isPlaced.current = true
    // It may be in the list no longer, as among the new ones.
    const place = found.findIndex((one) => one.date <= date!)
    // Never negative here, as the list is drawn only when something was found.
    const last = found.length - 1
    // Relies on the newest coming first. With the dates 50, 40, 30, 20 and a `date` of 40, the
    // place is 1: row 2 is revealed, then row 1, which comes last so that it is surely in sight.
    // If every submission is newer than `date`, the last row is shown.
    for (const row of place < 0 ? [last] : [Math.min(place + 1, last), place]) list.reveal(row)
  }

  // The row height is the same for all rows: with two summary fields, one of them a person, it is
  // 76 + 12 + 26 + 36 = 150. The button that ticks everything works by count: with 3 of 5 found
  // rows ticked it ticks all 5, with 5 of 5 it unticks them. While loading, an empty list shows as
  // busy instead of claiming that there is nothing, and a filled one gets a note that more is
  // coming.
  return (
    <FormPlaceContext value={{ peer }}>
      <ModalFrame
        isOpen={isOpen}
        onClose={onClose}
        width="sm"
        fullScreenBelow="sm"
        height="min(760px, 90vh)"
        isBare
        foot={null}
        titleFormattedMessageId={displayAll ? 'modals.formSubmissions.modalTitle' : 'tooltip.toolbar.mySubmissions'}
        testId="form-submissions"
      >
        <div className="flex items-center gap-1 px-5 pt-2 pb-3">
          <SearchBar value={search} onChange={setSearch} className="flex-1" testId="form-submissions-search" />
          {displayAll && (
            <>
              <IconButton
                aria-label={text('modals.formSubmissions.filterBySender')}
                color={senderId === null ? 'secondary' : 'primary'}
                onPress={(event) =>
                  senderId === null
                    ? chooseSender()
                    : openMenu(event.target, [
                        { textId: 'modals.formSubmissions.filterBySender', run: chooseSender },
                        { textId: 'modals.formSubmissions.clearFilters', run: () => setSenderId(null) },
                      ])
                }
              >
                <FilterLinesIcon />
              </IconButton>
              <IconButton
                aria-label={text('modals.formSubmissions.select')}
                tooltip={false}
                color={selected ? 'primary' : 'secondary'}
                onPress={() => setSelected(selected ? null : new Set())}
                data-testid="form-submissions-select"
              >
                <CheckboxIcon />
              </IconButton>
              {selected && (
                <>
                  <IconButton
                    aria-label={text('modals.formSubmissions.showAllSubmissions')}
                    color="secondary"
                    // Only what is listed: nobody should delete what they don't see.
                    onPress={() => setSelected(new Set(chosen.length === found.length ? [] : found.map(({ rid }) => rid)))}
                  >
                    <DoubleCheckIcon />
                  </IconButton>
                  <IconButton
                    aria-label={text('button.delete')}
                    color="error"
                    disabled={chosen.length === 0}
                    onPress={() => void remove()}
                    data-testid="form-submissions-delete"
                  >
                    <DeleteIcon />
                  </IconButton>
                </>
              )}
            </>
          )}
        </div>
        {displayAll && (
          <Tabs
            isFullWidth
            className="shrink-0"
            items={[
              { id: 'all', label: text('modals.formSubmissions.showAllSubmissions') },
              {
                id: 'new',
                label: `${text('modals.formSubmissions.showNewSubmissions')}${unseen.size > 0 ? ` (${localizeDigits(unseen.size)})` : ''}`,
              },
            ]}
            value={tab}
            onChange={setTab}
          />
        )}
        {found.length === 0 ? (
          <EmptyScreen
            isBusy={isLoading}
            picture={!isLoading && <FormIcon className="w-14 opacity-70" />}
            title={!isLoading && text('modals.formSubmissions.emptyState')}
          />
        ) : (
          <VirtualList
            ref={goOn}
            // What another search finds is shown from its beginning.
            key={`${tab} ${senderId} ${search}`}
            items={found}
            keyOf={({ rid }) => rid}
            rowHeight={HEADER + summary.reduce((sum, element) => sum + lineOf(element), 12)}
            aria-label={text('modals.formSubmissions.modalTitle')}
          >
            {(one) => {
              // Until the user is known, the row stands with a placeholder picture and no name.
              const user = byId.get(one.senderId)
              const isNew = unseen.has(one.rid)
              // `aria-pressed` is set only during a selection, as otherwise the row is a plain
              // button that opens something.
              return (
                <button
                  type="button"
                  onClick={() => press(one)}
                  aria-pressed={selected ? selected.has(one.rid) : undefined}
                  data-testid="formSubmission-item"
                  className={cx(
                    'flex h-full w-full flex-col border-dividerBorder border-b px-5 text-start outline-offset-[-2px] hover:bg-background-backgroundLight',
                    isNew && 'bg-[color-mix(in_oklab,var(--color-primary)_7%,transparent)]',
                  )}
                >
                  <span className="flex w-full items-center gap-3" style={{ height: HEADER }}>
                    {selected && <Tick isOn={selected.has(one.rid)} />}
                    <Avatar src={user?.avatar} name={user?.completeName} placeholder={user?.placeholder ?? 'empty'} />
                    <span className="flex min-w-0 flex-1 flex-col">
                      <span className="flex items-baseline gap-2">
                        <bdi className="truncate font-medium text-sm text-typo-primary">{user?.completeName}</bdi>
                        {user && isShared(user.completeName) && (
                          <PersonMark peerKey={`u${user.id}`} isShared className="min-w-12 truncate text-typo-secondary text-xs" />
                        )}
                      </span>
                      <span className="truncate text-typo-secondary text-xs">{whenText(one.date, text('moment.at'))}</span>
                    </span>
                    <Waiting submission={one} />
                    <UnreadBadge peer={peer} rid={one.rid} />
                    {isNew && (
                      <span className="rounded-full bg-primary px-2.5 py-0.5 text-primary-contrastText text-xs">
                        {capital(text('modals.formSubmissions.new'))}
                      </span>
                    )}
                  </span>
                  <Summary elements={summary} submission={one} />
                </button>
              )
            }}
          </VirtualList>
        )}
        {isLoading && found.length > 0 && <MoreComing peer={peer} />}
      </ModalFrame>
    </FormPlaceContext>
  )
}

/**
 * Draws a line for each summary field, even one without an answer, because the row height counts
 * them all. Each line takes its height from `lineOf`, as that sum does, so a change there keeps
 * both in step.
 */
const Summary = ({ elements, submission }: { elements: readonly FormElement[]; submission: Submission }) =>
  elements.map((element) => (
    <span key={element.tag} className="flex w-full min-w-0 items-center gap-1.5 text-xs" style={{ height: lineOf(element) }}>
      <span dir="auto" className="max-w-1/2 shrink-0 truncate text-typo-secondary">
        {asRead(beforeAnswer(element.title))}
      </span>
      {/* One line, also of an answer that has several. */}
      <span className="max-h-full min-w-0 truncate text-typo-primary [&_bdi]:whitespace-nowrap">
        <AnswerText
          element={element}
          value={submission.answers.find(({ tag }) => tag === element.tag)?.value ?? ''}
          number={submission.number}
        />
      </span>
    </span>
  ))
