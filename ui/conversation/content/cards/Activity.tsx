/*
 * Shows what a member changed in an item of a group. The states before and after are read and
 * compared, and each difference becomes a row with the former value struck through above the new
 * one. How a value looks depends on the kind of the change, and where it holds only ids, the names
 * are looked up while drawing. If no difference is found, a general line takes the place of the
 * rows.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useMemo } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../../api'
import type { UiContent } from '../../../../app/messages/content'
import { MessagesDB } from '../../../../app/messages/database'
import { itemOf } from '../../../../app/messages/item'
import type { UiMessage } from '../../../../app/messages/message'
import { setting } from '../../../../app/peers/group'
import { isGroupPeer } from '../../../../app/peers/peer'
import { capital, dateText, dayHere, durationText, isKeptDay, numberText, percentText } from '../../../../app/texts'
import { readElements } from '../../../elements/form/element'
import { cx } from '../../../kit/components/cx'
import { useUsers } from '../../../kit/hooks/entities'
import { CheckIcon, CloseIcon, EditIcon, SyncIcon } from '../../../kit/icons'
import { EmojiText } from '../../../kit/text/EmojiText'
import { useChat } from '../../chat-context'
import { lineOf } from './data'
import { type CheckItem, type ItemChange, itemChanges, readItem } from './item-changes'
import { ItemHead } from './Task'

/** Activity is kept in one calendar, whatever the language of the page. */
const DAY = { year: 'numeric', month: 'numeric', day: 'numeric' } as const
/**
 * Two formats come out of one map: the day alone, and the day with hour and minute. The 'fa'
 * locale brings the Persian calendar. They are made once, as creating a formatter costs far more
 * than using it.
 */
const [DATE, MOMENT] = [DAY, { ...DAY, hour: '2-digit', minute: '2-digit' } as const].map((parts) => new Intl.DateTimeFormat('fa', parts))
/**
 * A time that counts as a mere day is shown without an hour. The `!` is for the type checker
 * alone, since the map above gives exactly two formats.
 */
const keptText = (time: number): string => (isKeptDay(time) ? DATE : MOMENT)!.format(dayHere(time))

/** What an item without a name is called. */
const KIND_IDS: Readonly<Record<string, string>> = {
  transaction: 'contentTypes.transaction',
  time_track: 'modals.workgroup.workgroupTimeTrackAddOrUpdate.timeTrack',
}

/** What a member changed in an item: from what to what. */
export function GroupActivityMessageView({
  content,
  message,
}: {
  content: Extract<UiContent, { content: 'servicegroupact' }>
  message?: UiMessage
}) {
  const intl = useIntl()
  // Trimmed first, or a leading space in a translation would stand where `capital` expects the
  // letter.
  const text = (id: string) => capital(intl.formatMessage({ id }).trim())
  const peer = useChat().target()?.peer
  // Read straight from the Api and not through a hook, so a change of the group's custom fields
  // doesn't by itself draw this again.
  const ownFields = peer && isGroupPeer(peer) ? setting(Api.getGroup(peer.id), 'meta-custom-fields') : ''
  const { before, after } = content
  // Reading and comparing are repeated only when one of the three inputs differs, not on every
  // render.
  const { old, now, changes } = useMemo(() => {
    const [old, now] = [readItem(before), readItem(after)]
    return { old, now, changes: itemChanges(old, now.data, readElements(ownFields)) }
  }, [before, after, ownFields])
  // The kind is taken from the old state, because a deleted task has no data in the new one.
  const isTask = old.dataType === 'task'
  // An empty new state means deletion, but just for tasks. The rows are still drawn then, while
  // the line about an update is left out.
  const isDeleted = isTask && Object.keys(now.data).length === 0
  // Tries `_title`, then `title`, then the name of the kind. A task has no entry in `KIND_IDS`, so
  // without a title its name stays empty.
  const name = lineOf(old.data._title) || lineOf(old.data.title) || (KIND_IDS[old.dataType] ? text(KIND_IDS[old.dataType]!) : '')
  // Other items get only a general heading here. A task goes on to the form below even without
  // changes, because it may have been deleted.
  if (!isTask && changes.length === 0) return <ItemHead title={text('message.diffs.newChange')} {...(message && { message })} />
  return (
    <div className="min-w-[min(13rem,100cqw-6rem)] py-1" data-testid="activity">
      {isDeleted && <div className="text-error text-sm leading-6">{text('entities.project.deleteTask')}</div>}
      <ItemHead title={name} {...(message && { message })} />
      {!isDeleted && changes.length === 0 && <div className="mt-1 text-sm leading-6">{text('message.diffs.updatedTask')}</div>}
      <ul className="mt-1.5 divide-y divide-current/12 divide-dashed border-current/12 border-t empty:hidden">
        {changes.map((change) => (
          <li key={change.nameId} className="py-1.5 text-sm leading-5">
            <span className="flex items-center gap-1.5 text-(--quiet)">
              {change.kind === 'status' ? <EditIcon className="w-4" color="secondary" /> : <SyncIcon className="w-4" color="secondary" />}
              {change.title === undefined ? text(change.nameId) : <EmojiText text={change.title} />}
            </span>
            <Pair before={change.before !== null && <Value change={change} of="before" />}>
              {change.after !== null && <Value change={change} of="after" />}
            </Pair>
          </li>
        ))}
      </ul>
    </div>
  )
}

/** One side of a change. */
function Value({ change, of }: { change: ItemChange; of: 'before' | 'after' }) {
  const intl = useIntl()
  // The id is made from data and may have no translation. react-intl would then show the id
  // itself, so the default message puts a blank there.
  const named = (id: string) => capital(intl.formatMessage({ id, defaultMessage: ' ' }))
  // The caller creates this only for a side that isn't null, which each `!` below relies on.
  switch (change.kind) {
    case 'people':
      return <Names ids={change[of]!} />
    case 'checks':
      return <Checks items={change[of]!} />
    case 'names':
      // Each rid gets its own component because its name comes from a hook, and hooks can't run in
      // a loop of changing length.
      return change[of]!.map((rid) => <ItemName key={rid} rid={rid} />)
    case 'date':
      // Uses the fixed calendar of `keptText`, while 'time' below goes through the app's
      // `dateText`.
      return <bdi>{keptText(change[of]!)}</bdi>
    case 'time':
      return <bdi>{dateText(change[of]!)}</bdi>
    case 'text':
      return (
        <bdi>
          <EmojiText text={change[of]!} />
        </bdi>
      )
    case 'status':
      // The value is only the last part of the message id. For a 'choice' it is the whole id.
      return <bdi>{named(`modal.editTask.statuses.${change[of]}`)}</bdi>
    case 'choice':
      return <bdi>{named(change[of]!)}</bdi>
    case 'number':
      return <bdi>{numberText(change[of]!)}</bdi>
    case 'percent':
      return <bdi>{percentText(Number(change[of]))}</bdi>
    case 'minutes':
      // From minutes to milliseconds: 90 becomes 90 × 60,000 = 5,400,000.
      return <bdi>{durationText(Number(change[of]) * 60_000)}</bdi>
  }
}

/** The former value, struck through, and the new one below it. */
function Pair({ before, children }: { before: ReactNode; children: ReactNode }) {
  // Either side may be missing: a value that was added has no former one, and one that was removed
  // has no new one. The hidden words tell screen readers which is which, as the line through the
  // text is only visual.
  const intl = useIntl()
  // A long value scrolls inside its own box, and `pre-line` keeps the line breaks of a text.
  const value = 'max-h-40 max-w-80 overflow-auto whitespace-pre-line [overflow-wrap:anywhere]'
  return (
    <>
      {before && (
        <div className={cx(value, 'text-(--quiet) line-through')}>
          <span className="sr-only">{intl.formatMessage({ id: 'message.old' })}: </span>
          {before}
        </div>
      )}
      {children && (
        <div className={value}>
          <span className="sr-only">{intl.formatMessage({ id: 'message.new' })}: </span>
          {children}
        </div>
      )}
    </>
  )
}

/**
 * The change holds ids alone. A user that `useUsers` doesn't return gets no line.
 */
const Names = ({ ids }: { ids: readonly number[] }) => (
  <>
    {useUsers({ ids }).map(({ id, completeName }) => (
      <span key={id} dir="auto" className="block truncate page-side">
        <EmojiText text={completeName} />
      </span>
    ))}
  </>
)

/**
 * The place serves as key because two entries can have the same title.
 */
const Checks = ({ items }: { items: readonly CheckItem[] }) =>
  items.map(({ title, isChecked }, place) => (
    <span key={place} className="flex items-center gap-1">
      {isChecked ? <CheckIcon className="w-4 shrink-0" color="success" /> : <CloseIcon className="w-4 shrink-0" color="error" />}
      <bdi>
        <EmojiText text={title} />
      </bdi>
    </span>
  ))

/** What an item or file is called, if this device has it. Its message says so: the project's tables hold thousands of tasks. */
function ItemName({ rid }: { rid: string }) {
  const peer = useChat().target()?.peer
  // The key names the conversation as well as the rid, since the lookup goes to the messages of
  // that conversation.
  const { data: name } = useQuery({
    queryKey: ['itemName', peer?.key, rid],
    // Runs only with a peer, thanks to `enabled` below, so `peer!` holds.
    async queryFn() {
      const [row] = await MessagesDB(peer!.key).getMessages([rid])
      const data = row && itemOf(row.message)?.data
      // A message that holds an item is named by its title, any other, such as a file, by its own
      // `name`.
      return data ? lineOf(data.title) || lineOf(data._title) : lineOf(row?.message.name)
    },
    enabled: peer !== undefined,
  })
  // Stays empty while the query hasn't answered.
  return (
    <bdi className="block">
      <EmojiText text={name ?? ''} />
    </bdi>
  )
}
