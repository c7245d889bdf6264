/*
 * Lists the people of a meeting, each with a face, a line of facts and, where `editing` is given,
 * controls for role, presence and removal. Without `editing`, role and presence move into the line
 * of facts as text. The rows keep no copy of a standing: a change goes out through the callbacks
 * and shows once the parent passes new `people`. The only state held here is whether a role menu
 * is open.
 */
import { Fragment, useState } from 'react'
import { useIntl } from 'react-intl'
import { capital, commaText, localizeDigits } from '../../../app/texts'
import { CommandMenu } from '../../../ui/kit/components/CommandMenu'
import { cx } from '../../../ui/kit/components/cx'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { Spinner } from '../../../ui/kit/components/Spinner'
import { AdminIcon, CheckIcon, ChevronDownIcon, CloseIcon } from '../../../ui/kit/icons'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import type { Role, Standing } from '../model'
import { type Attendee, signatureId } from './attendees'
import { Face } from './MeetingMemberAvatars'

/**
 * What the parent supplies to make the rows editable. Ids are those of Attendee, so a user's
 * number arrives here as a string.
 */
export interface PeopleEditing {
  /** Roles that may be given to somebody of this role. */
  rolesFor: (role: Role) => readonly Role[]
  /** Only what was changed: others may be changing the rest. */
  onStanding: (id: string, change: Partial<Standing>) => void
  /**
   * Gets the whole attendee, because an id alone doesn't say whether it belongs to a user or to a
   * guest's invitation; `phone` does.
   */
  onRemove: (person: Attendee) => void
}

/** Who takes part, as what, and whether they came. With `editing` all of that can be changed. */
export const PeopleRows = ({
  people,
  isGroupAdmin,
  editing,
}: {
  people: readonly Attendee[]
  /**
   * Asked with the attendee's id as a string, also for guests, whose id is that of their
   * invitation.
   */
  isGroupAdmin: (id: string) => boolean
  editing: PeopleEditing | null
}) => (
  <ul className="flex flex-col">
    {people.map((person) => (
      <li
        key={person.id}
        data-testid="meeting-member-card"
        className="flex flex-wrap items-center gap-x-3 gap-y-1 border-dividerBorder/60 py-2 not-last:border-b"
      >
        <Face person={person} size="sm" />
        <Who person={person} isGroupAdmin={isGroupAdmin(person.id)} hasRole={!editing} />
        {person.isNew ? <Spinner className="text-typo-secondary" /> : editing && <Controls person={person} editing={editing} />}
      </li>
    ))}
  </ul>
)

/**
 * Writes the name and below it the facts that apply. `hasRole` is false while editing, since the
 * controls then show role and presence; a member who hasn't signed has no second line at all in
 * that case.
 */
function Who({ person, isGroupAdmin, hasRole }: { person: Attendee; isGroupAdmin: boolean; hasRole: boolean }) {
  const intl = useIntl()
  const { name, phone, standing } = person
  const signature = signatureId(person)
  const role = intl.formatMessage({ id: `modals.meeting.meetingMemberTypes.${standing.role}` })
  // Members of the group are built without a phone, so having one marks a guest.
  const isFromOutside = phone !== undefined
  // Parts that don't apply turn into false or undefined and are filtered out. A guest with the
  // role GUEST who is present and hasn't signed gives three parts when only read: the guest title,
  // the number and the presence. The role is dropped there, as it would repeat the title; a guest
  // with another role keeps it.
  const line = [
    isFromOutside && intl.formatMessage({ id: 'modals.meeting.guestTitle' }),
    isFromOutside && localizeDigits(phone),
    hasRole && !(isFromOutside && standing.role === 'GUEST') && role,
    // In words: minutes are read out, copied and heard.
    hasRole && standing.presence !== 'UNSET' && intl.formatMessage({ id: `modals.meeting.${standing.presence.toLowerCase()}` }),
    signature && intl.formatMessage({ id: signature }),
  ].filter(Boolean)
  return (
    <span className="flex min-w-32 flex-1 flex-col">
      <span className="flex items-center gap-1.5">
        <bdi className="truncate text-sm text-typo-primary leading-5">
          <EmojiText text={name} />
        </bdi>
        {isGroupAdmin && <AdminIcon color="secondary" className="w-4" />}
      </span>
      {line.length > 0 && (
        <span className="truncate text-typo-secondary text-xs leading-4">
          {line.map((part, index) => (
            <Fragment key={index}>
              {/* Outside, or it would follow a number that is written from left to right. */}
              {index > 0 && ' · '}
              <bdi>{index === 0 ? capital(part) : part}</bdi>
            </Fragment>
          ))}
        </span>
      )}
    </span>
  )
}

/**
 * Each control reports just the field it changes, so setting the presence never sends along a role
 * that may be out of date.
 */
function Controls({ person, editing }: { person: Attendee; editing: PeopleEditing }) {
  const intl = useIntl()
  const { id, name, standing } = person
  return (
    <span className="flex items-center gap-1.5">
      <RolePicker
        role={standing.role}
        roles={editing.rolesFor(standing.role)}
        label={name}
        onChange={(role) => editing.onStanding(id, { role })}
      />
      <span role="group" aria-label={name} className="flex overflow-hidden rounded-lg border border-field">
        {(['PRESENT', 'ABSENT'] as const).map((presence) => {
          // A standing holds a single presence, so at most one of the two buttons is on, and with
          // UNSET neither is. From ABSENT a press on the other button goes straight to PRESENT; a
          // second press on it leads to UNSET.
          const isOn = standing.presence === presence
          return (
            <button
              key={presence}
              type="button"
              aria-pressed={isOn}
              data-testid={`meeting-${presence.toLowerCase()}`}
              // Pressed again it takes the mark back.
              onClick={() => editing.onStanding(id, { presence: isOn ? 'UNSET' : presence })}
              className={cx(
                'block h-8 px-2.5 text-typo-secondary text-xs outline-offset-[-2px] transition-colors not-first:border-field not-first:border-s hover:bg-background-backgroundLight',
                isOn && (presence === 'PRESENT' ? 'bg-success/15 font-medium text-success' : 'bg-error/12 font-medium text-error'),
              )}
            >
              {capital(intl.formatMessage({ id: `modals.meeting.${presence.toLowerCase()}` }))}
            </button>
          )
        })}
      </span>
      <IconButton
        size="small"
        color="secondary"
        aria-label={`${intl.formatMessage({ id: 'modals.meeting.removeFromMeeting' })}: ${name}`}
        data-testid="meeting-remove-member"
        onPress={() => editing.onRemove(person)}
      >
        <CloseIcon className="w-5" />
      </IconButton>
    </span>
  )
}

/**
 * Shows a role as a button with a menu of the roles that may be given, the current one ticked. The
 * ticks of the others are invisible instead of absent, which keeps the texts in line.
 */
function RolePicker({
  role,
  roles,
  label,
  onChange,
}: {
  role: Role
  /**
   * Empty where the role may not be changed, as `rolesToGive` answers for somebody whose role
   * comes before one's own in ROLES, unless one administers the group.
   */
  roles: readonly Role[]
  label: string
  onChange: (role: Role) => void
}) {
  const intl = useIntl()
  // The pressed button, by which the menu is placed; null while the menu is closed.
  const [anchor, setAnchor] = useState<Element | null>(null)
  // Left without a capital, because the button's label uses it in the middle of a phrase; visible
  // texts pass through `capital`.
  const text = (one: Role) => intl.formatMessage({ id: `modals.meeting.meetingMemberTypes.${one}` })
  // Has to stay below the hooks: `roles` can become empty or filled between renders, and React
  // needs the same hooks each time.
  if (roles.length === 0) return <span className="inline-block px-2 text-typo-secondary text-xs">{capital(text(role))}</span>
  return (
    <>
      <button
        type="button"
        aria-haspopup="menu"
        aria-label={`${intl.formatMessage({ id: 'modals.meeting.meetingMemberTypeLabel' })}: ${commaText([label, text(role)])}`}
        data-testid="meeting-role-select"
        onClick={(event) => setAnchor(event.currentTarget)}
        className="flex h-8 items-center gap-1 rounded-lg border border-field ps-2.5 pe-1 text-typo-primary text-xs hover:bg-background-backgroundLight"
      >
        {capital(text(role))}
        <ChevronDownIcon color="secondary" className="w-4" />
      </button>
      <CommandMenu
        anchor={anchor}
        onClose={() => setAnchor(null)}
        placement="bottom end"
        commands={roles.map((one) => ({
          text: capital(text(one)),
          testId: `meeting-${one}`,
          picture: <CheckIcon color="primary" className={cx('w-5', one !== role && 'invisible')} />,
          // Choosing the current role again just closes the matter without a call, so no needless
          // change is sent.
          run: () => one !== role && onChange(one),
        }))}
      />
    </>
  )
}
