import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useMemo } from 'react'
import { useIntl } from 'react-intl'
import type { UiContent } from '../../../../app/messages/content'
import { MessagesDB } from '../../../../app/messages/database'
import { itemOf } from '../../../../app/messages/item'
import type { UiMessage } from '../../../../app/messages/message'
import { capital, dayHere, isKeptDay } from '../../../../app/texts'
import { cx } from '../../../kit/components/cx'
import { useUsers } from '../../../kit/hooks/entities'
import { CheckIcon, CloseIcon, EditIcon, SyncIcon } from '../../../kit/icons'
import { EmojiText } from '../../../kit/text/EmojiText'
import { useChat } from '../../chat-context'
import { lineOf } from './data'
import { ItemHead } from './Task'
import { type CheckItem, readItem, type TaskChange, taskChanges } from './task-changes'

/** Activity is kept in one calendar, whatever the language of the page. */
const DAY = { year: 'numeric', month: 'numeric', day: 'numeric' } as const
const [DATE, MOMENT] = [DAY, { ...DAY, hour: '2-digit', minute: '2-digit' } as const].map((parts) => new Intl.DateTimeFormat('fa', parts))
const dateText = (time: number): string => (isKeptDay(time) ? DATE : MOMENT)!.format(dayHere(time))

/** What a member changed in a task. */
export function GroupActivityMessageView({
  content,
  message,
}: {
  content: Extract<UiContent, { content: 'servicegroupact' }>
  message?: UiMessage
}) {
  const intl = useIntl()
  const { before, after } = content
  const { old, now, changes } = useMemo(() => {
    const [old, now] = [readItem(before), readItem(after)]
    return { old, now, changes: taskChanges(old.data, now.data) }
  }, [before, after])
  const of = message && { message }
  if (old.dataType !== 'task') return <ItemHead title={capital(intl.formatMessage({ id: 'message.diffs.newChange' }))} {...of} />
  const isDeleted = Object.keys(now.data).length === 0
  return (
    <div className="min-w-[min(13rem,100cqw-6rem)] py-1" data-testid="activity">
      {isDeleted && (
        <div className="text-error text-sm leading-6">{capital(intl.formatMessage({ id: 'entities.project.deleteTask' }))}</div>
      )}
      <ItemHead title={lineOf(old.data._title)} {...of} />
      {!isDeleted && changes.length === 0 && (
        <div className="mt-1 text-sm leading-6">{capital(intl.formatMessage({ id: 'message.diffs.updatedTask' }))}</div>
      )}
      <ul className="mt-1.5 divide-y divide-current/12 divide-dashed border-current/12 border-t empty:hidden">
        {changes.map((change) => (
          <li key={change.nameId} className="py-1.5 text-sm leading-5">
            <span className="flex items-center gap-1.5 text-(--quiet)">
              {change.kind === 'status' ? <EditIcon className="w-4" color="secondary" /> : <SyncIcon className="w-4" color="secondary" />}
              {capital(intl.formatMessage({ id: change.nameId }).trim())}
            </span>
            <Values change={change} />
          </li>
        ))}
      </ul>
    </div>
  )
}

function Values({ change }: { change: TaskChange }) {
  const intl = useIntl()
  switch (change.kind) {
    case 'people':
      return <Pair before={change.before.length > 0 && <Names ids={change.before} />} after={<Names ids={change.after} />} />
    case 'checks':
      return <Pair before={change.before.length > 0 && <Checks items={change.before} />} after={<Checks items={change.after} />} />
    case 'date':
      return <Pair before={change.before && <bdi>{dateText(change.before)}</bdi>} after={<bdi>{dateText(change.after)}</bdi>} />
    default: {
      const show = (value: string | null) => {
        if (value === null) return null
        if (change.kind === 'status') return capital(intl.formatMessage({ id: `modal.editTask.statuses.${value}`, defaultMessage: ' ' }))
        return change.kind === 'list' ? <ListTitle rid={value} /> : <EmojiText text={value} />
      }
      return <Pair before={change.before && <bdi>{show(change.before)}</bdi>} after={<bdi>{show(change.after)}</bdi>} />
    }
  }
}

/** The former value, struck through, and the new one below it. */
function Pair({ before, after }: { before: ReactNode; after: ReactNode }) {
  const intl = useIntl()
  const value = 'max-h-40 max-w-80 overflow-auto whitespace-pre-line [overflow-wrap:anywhere]'
  return (
    <>
      {before && (
        <div className={cx(value, 'text-(--quiet) line-through')}>
          <span className="sr-only">{intl.formatMessage({ id: 'message.old' })}: </span>
          {before}
        </div>
      )}
      <div className={value}>
        <span className="sr-only">{intl.formatMessage({ id: 'message.new' })}: </span>
        {after}
      </div>
    </>
  )
}

const Names = ({ ids }: { ids: readonly number[] }) => (
  <>
    {useUsers({ ids }).map(({ id, completeName }) => (
      <span key={id} dir="auto" className="block truncate page-side">
        <EmojiText text={completeName} />
      </span>
    ))}
  </>
)

const Checks = ({ items }: { items: readonly CheckItem[] }) =>
  items.map(({ title, isChecked }, place) => (
    <span key={place} className="flex items-center gap-1">
      {isChecked ? <CheckIcon className="w-4 shrink-0" color="success" /> : <CloseIcon className="w-4 shrink-0" color="error" />}
      <bdi>
        <EmojiText text={title} />
      </bdi>
    </span>
  ))

/** What a list of the project is called, if this device has it. Its message says so: the project's tables hold thousands of tasks. */
function ListTitle({ rid }: { rid: string }) {
  const peer = useChat().target()?.peer
  return useQuery({
    queryKey: ['listTitle', peer?.key, rid],
    async queryFn() {
      const [row] = await MessagesDB(peer!.key).getMessages([rid])
      return row ? lineOf(itemOf(row.message)?.data.title) : ''
    },
    enabled: peer !== undefined,
  }).data
}
