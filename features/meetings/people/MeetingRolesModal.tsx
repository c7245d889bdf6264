/*
 * Lets the roles of a group be added, renamed and deleted in one dialog. A single text field
 * serves for new roles and for renaming, and `edited` decides which of the two a submit means.
 * Submitting hands the work to `add` or `change` and clears the field without waiting for the
 * outcome. The rows come from the meetings state, and each of them blocks its own buttons while
 * something about it is pending.
 */
import { useMemo, useRef } from 'react'
import { useIntl } from 'react-intl'
import { useIsPending } from '../../../app/bridge/pending'
import { attempt } from '../../../app/features/items'
import { useUpToDate } from '../../../app/history/up-to-date'
import { ask } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { Button } from '../../../ui/kit/components/Button'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Spinner } from '../../../ui/kit/components/Spinner'
import { DeleteIcon, EditIcon } from '../../../ui/kit/icons'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { add, change, deleteMeetingItem, useMeetings } from '../meetings'
import type { Position } from '../model'

/** The roles that a group has besides those that every meeting knows. */
export default function MeetingRolesModal({ isOpen, onClose, gid }: DialogProps<'meetingRoles'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // Keeps the same peer object for as long as `gid` is the same, so that `useUpToDate` isn't given
  // a new one with each render.
  const peer = useMemo(() => groupPeer(gid), [gid])
  // It can be opened without the group itself.
  useUpToDate(peer)
  const state = useMeetings({ id: gid })
  // Null while a new role is being written, otherwise the role as it was when its editing began.
  const [edited, setEdited] = useKept<Position | null>('edited', null)
  const [title, setTitle] = useKept('title', '')
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null)
  // Loads a role into the field, or with null makes it ready for a new one. Both values must
  // change together: `hasChanges` compares the title with that of `edited`, and a lone change
  // would look like unsaved text.
  const begin = (position: Position | null) => {
    setEdited(position)
    setTitle(position?.title ?? '')
  }
  // Saves what is in the field. A title of blanks ends it early, with field and `edited` left as
  // they are, so a submit by keyboard can't create a nameless role.
  const keep = () => {
    const fields = { title: title.trim(), isCustom: true }
    if (!fields.title) return
    // A change carries the title seen when the editing began, as the role may have got another one
    // since. `change` returns what `attempt` needs directly, `add` under `sent`.
    const sent = edited
      ? change(peer, 'position', edited.rid, fields, { seen: { title: edited.title } })
      : add(peer, 'position', fields).sent
    // Not awaited, so the next role can be typed while this one is on its way.
    attempt(sent, fields.title)
    begin(null)
  }
  const removeRole = async ({ rid, title }: Position) => {
    // There are no rows to delete before the state has loaded; the test is needed for the type as
    // well. Nothing is touched until the question has been answered with yes.
    if (!state || !(await ask('modals.confirm.deletePosition', { what: title }))) return
    deleteMeetingItem(peer, state, rid)
    // Otherwise the field would go on renaming a role that has just been deleted. Editing of
    // another role is left alone.
    if (edited?.rid === rid) begin(null)
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={title.trim() !== (edited?.title ?? '')}
      width="xs"
      titleFormattedMessageId="modals.meetingRoles.modalTitle"
      onSubmit={keep}
      foot={null}
      testId="meeting-roles-modal"
    >
      <div className="flex items-end gap-2">
        <TextField
          ref={field}
          labelId="modals.meetingCustomRole.title"
          value={title}
          onChange={setTitle}
          autoFocus
          maxLength={50}
          testId="role-title"
          className="flex-1"
        />
        <Button type="submit" variant="tonal" disabled={title.trim() === ''} className="mb-8 h-11.5" data-testid="save-role">
          {text(edited ? 'button.save' : 'button.add')}
        </Button>
      </div>
      <ul>
        {state?.positions.map((position) => (
          <RoleRow
            key={position.rid}
            position={position}
            onEdit={() => {
              begin(position)
              field.current?.focus() // far above a long list it would be out of sight
            }}
            onRemove={() => void removeRole(position)}
          />
        ))}
      </ul>
    </ModalFrame>
  )
}

/**
 * Shows one of three endings: a spinner while the role is pending, edit and delete buttons for a
 * custom role, and nothing for the others.
 */
function RoleRow({ position, onEdit, onRemove }: { position: Position; onEdit: () => void; onRemove: () => void }) {
  const intl = useIntl()
  const { rid, title, isCustom, isNew } = position
  // A role just added counts as pending too, so it can't be edited or deleted until `isNew` is
  // gone.
  const isPending = useIsPending(rid) || isNew
  // Adds the title to the label, since the icon buttons of all rows would otherwise sound the same
  // to a screen reader.
  const name = (id: string) => `${intl.formatMessage({ id })}: ${title}`
  return (
    <li className="flex min-h-11 items-center gap-1 border-dividerBorder/60 not-last:border-b" data-testid="role-row">
      <bdi className="min-w-0 flex-1 truncate text-sm text-typo-primary">
        <EmojiText text={title} />
      </bdi>
      {isPending ? (
        <Spinner className="m-2 text-typo-secondary" />
      ) : (
        isCustom && (
          <>
            <IconButton size="small" color="secondary" aria-label={name('common.edit')} onPress={onEdit}>
              <EditIcon className="w-5" />
            </IconButton>
            <IconButton size="small" color="secondary" aria-label={name('common.delete')} onPress={onRemove} data-testid="delete">
              <DeleteIcon className="w-5" />
            </IconButton>
          </>
        )
      )}
    </li>
  )
}
