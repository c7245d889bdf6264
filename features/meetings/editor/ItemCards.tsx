/*
 * Lists the agenda points or the approvals of one meeting as cards and opens the meetingItem
 * dialog to add or change one. ItemCards picks the items out of the state of the whole group; each
 * card then finds its own people, pending change and files. Both are memoised, which helps only
 * while their props stay the same objects, so what is passed down to a card is kept as small and
 * steady as possible.
 */
import { memo, useCallback } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { asRead } from '../../../api/direction'
import { usePending } from '../../../app/bridge/pending'
import { openModal } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { capital, durationText } from '../../../app/texts'
import { MessageText } from '../../../ui/conversation/text/MessageText'
import { cx } from '../../../ui/kit/components/cx'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { Spinner, UNDER_WAY } from '../../../ui/kit/components/Spinner'
import { useUsers } from '../../../ui/kit/hooks/entities'
import { EditIcon } from '../../../ui/kit/icons'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import type { Agenda, Approval, Meeting, MeetingsState } from '../model'
import { MeetingMemberAvatars } from '../people/MeetingMemberAvatars'
import { approvalsOf } from '../rules'
import { clockText, dayText } from '../texts'
import { FileRows } from './Files'
import { Section } from './Section'

interface Props {
  kind: 'agenda' | 'approval'
  group: JsGroup
  state: MeetingsState
  meeting: Meeting
  canEdit: boolean
  isClosed: boolean
}

/** What a meeting is to talk about, or what it has decided. There may be hundreds, so they aren't drawn again while somebody types. */
export const ItemCards = memo(function ItemCards({ kind, group, state, meeting, canEdit, isClosed }: Props) {
  const { rid: meetingId } = meeting
  // Kept between renders because each card gets it as onEdit: a new function every time would make
  // all of them draw again. With null it opens the form for a new item.
  const open = useCallback(
    (rid: string | null) => openModal('meetingItem', { gid: group.id, meetingId, kind, rid }),
    [group.id, meetingId, kind],
  )
  const isAgenda = kind === 'agenda'
  // The state holds the agenda of every meeting in the group, so it has to be narrowed to this
  // one. Inside the filter meetingId is that of the agenda point and hides the outer one, which is
  // why it is compared with meeting.rid.
  const items = isAgenda ? state.agendas.filter(({ meetingId }) => meetingId === meeting.rid) : approvalsOf(state, meeting.rid)
  // Without items there is nothing to read, but whoever can edit still needs the heading with its
  // button to add the first one.
  if (items.length === 0 && !canEdit) return null
  return (
    <Section
      titleId={isAgenda ? 'modals.meetingAgenda.modalTitle' : 'modals.meeting.approvals'}
      icon={isAgenda ? 'List' : 'DoubleCheck'}
      onAdd={canEdit && (() => open(null))}
    >
      {items.length > 0 && (
        <ol className="flex flex-col gap-2">
          {items.map((item) => (
            <MeetingItemCard
              key={item.rid}
              item={item}
              agendaTitle={'agendaId' in item ? state.agendas.find(({ rid }) => rid === item.agendaId)?.title : undefined}
              group={group}
              onEdit={canEdit ? open : null}
              isClosed={isClosed}
            />
          ))}
        </ol>
      )}
    </Section>
  )
})

/**
 * The title of the related agenda point is looked up by the parent and comes in as a string. Were
 * the whole state passed instead, a change to any item would draw each card again. If the point
 * can't be found the title is undefined, and its line is left out.
 */
const MeetingItemCard = memo(function MeetingItemCard({
  item,
  agendaTitle,
  group,
  onEdit,
  isClosed,
}: {
  item: Agenda | Approval
  agendaTitle: string | undefined
  group: JsGroup
  /**
   * Null for those who may not edit, and then no edit button is drawn.
   */
  onEdit: ((rid: string) => void) | null
  isClosed: boolean
}) {
  const intl = useIntl()
  const users = useUsers({ ids: item.members })
  // Names the kind of change that is waiting, or is undefined when there is none. An item that is
  // being deleted can't be opened any more, while one with another change waiting still can.
  const pending = usePending(item.rid)
  // A new item counts as under way even when no change is listed for it. The card is then dimmed
  // and marked as busy for screen readers.
  const isPending = pending !== undefined || item.isNew
  const text = (id: string) => intl.formatMessage({ id })
  const { title, description } = item
  // An approval is told from an agenda point by having a due date at all, even one that is null.
  // What the other kind lacks gets a value that draws nothing: null for the date and 0 for the
  // length. A point of 45 minutes reaches durationText as 2,700,000 milliseconds.
  const dueDate = 'dueDate' in item ? item.dueDate : null
  const duration = 'duration' in item ? item.duration : 0
  return (
    <li
      className={cx('flex flex-col gap-2 rounded-xl border border-dividerBorder px-4 py-3', isPending && UNDER_WAY)}
      aria-busy={isPending}
      data-testid={'dueDate' in item ? 'approval-card' : 'agenda-card'}
    >
      <div className="flex items-start gap-2">
        <div className="min-w-0 flex-1">
          <span className="block font-medium text-sm text-typo-primary leading-6 [overflow-wrap:anywhere]">
            <bdi>
              <EmojiText text={title} />
            </bdi>
          </span>
          <span className="flex flex-wrap gap-x-3 text-typo-secondary text-xs leading-5">
            {duration > 0 && <span>{durationText(duration * 60_000)}</span>}
            {dueDate !== null && (
              <span>
                {capital(text('modals.meetingApproval.dueDateFieldLabel'))}: {dayText(dueDate)} {clockText(dueDate)}
              </span>
            )}
            {agendaTitle && (
              <span>
                {text('modals.meetingAgenda.modalTitle')}: <bdi>{asRead(agendaTitle)}</bdi>
              </span>
            )}
          </span>
        </div>
        {(pending || item.isNew) && <Spinner className="m-1.5 text-typo-secondary" />}
        {/* Without a network a change may wait for hours; another one can be made meanwhile. */}
        {onEdit && pending !== 'delete' && (
          <IconButton
            size="small"
            color="secondary"
            className="-me-2 -mt-1"
            aria-label={`${text('common.edit')}: ${title}`}
            data-testid="edit-item"
            onPress={() => onEdit(item.rid)}
          >
            <EditIcon className="w-5" />
          </IconButton>
        )}
      </div>
      {description && (
        <div className="text-sm text-typo-primary leading-6">
          <MessageText text={description} className="w-fit max-w-full" />
        </div>
      )}
      <MeetingMemberAvatars people={users.map((user) => ({ ...user, id: String(user.id), name: user.completeName }))} />
      <FileRows peer={groupPeer(group.id)} parentId={item.rid} isAdmin={group.canEditAdmins} isClosed={isClosed} />
    </li>
  )
})
