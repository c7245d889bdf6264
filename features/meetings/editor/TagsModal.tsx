/*
 * Lists a group's tags under a form that makes a new one or changes the one in `edited`. With
 * `onChoose` the rows also get checkboxes, and `save` hands over the ticked ids and closes.
 * Making, changing and deleting tags takes effect at once, whether or not the choice is saved
 * afterwards. A text that was written but not added is not lost on `save` or on a switch to
 * another tag: `keepWritten` sends it first.
 */
import { useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { useIsPending } from '../../../app/bridge/pending'
import { attempt } from '../../../app/features/items'
import { useUpToDate } from '../../../app/history/up-to-date'
import { ask } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { equal } from '../../../app/state'
import { capital } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { ChipLabel } from '../../../ui/kit/components/ChipLabel'
import { CheckboxField, ColorField } from '../../../ui/kit/components/fields/choices'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Spinner } from '../../../ui/kit/components/Spinner'
import { VirtualList } from '../../../ui/kit/components/VirtualList'
import { DeleteIcon, EditIcon } from '../../../ui/kit/icons'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { add, change, deleteMeetingItem, useMeetings } from '../meetings'
import type { Tag } from '../model'

/**
 * Stands in for a new tag, for a tag without a colour and for a colour field that was cleared.
 */
const GREEN = '#43a047'

/** The tags of a group: made, changed and deleted here, and ticked for a meeting. */
export default function TagsModal({ isOpen, onClose, gid, chosen, onChoose }: DialogProps<'meetingTags'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const state = useMeetings({ id: gid })
  // Keeps the same peer object from render to render for as long as the group is the same.
  const peer = useMemo(() => groupPeer(gid), [gid])
  // It can be opened without the group itself.
  const isLoading = useUpToDate(peer) === 'loading'
  // State that is never set again, so it stays the choice the dialog was opened with, even if
  // `chosen` changes. `hasChanges` compares the ticks with it.
  const [first] = useState<readonly string[]>(chosen ?? [])
  const [ticked, setTicked] = useKept('ticked', first)
  // Null while the form is for a new tag, otherwise the tag as it was when editing began.
  const [edited, setEdited] = useKept<Tag | null>('edited', null)
  const [title, setTitle] = useKept('title', '')
  const [color, setColor] = useKept<string>('color', GREEN)
  const [showError, setShowError] = useState(false)
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null)

  // Loads a tag into the form, or empties it for a new one. The error is taken back too, or the
  // blank title of a fresh form would at once be shown as a mistake.
  const begin = (tag: Tag | null) => {
    setEdited(tag)
    setTitle(tag?.title ?? '')
    // An empty colour has to fall back as well as a missing one, so this is `||` and not `??`.
    setColor(tag?.color || GREEN)
    setShowError(false)
  }
  // For a new tag only the title counts: picking a colour alone is not yet something to lose. For
  // an edited tag a change to either one counts.
  const isWritten = title.trim() !== (edited?.title ?? '') || (edited !== null && color.slice(0, 7) !== (edited.color || GREEN))
  /** Gives the tag's id. */
  const keep = (): string => {
    // Seven characters are a hash and six digits, so '#43a047ff' is sent as '#43a047'.
    const fields = { title: title.trim(), color: color.slice(0, 7) }
    // Both ways give the id at once, before the request has ended, so a new tag can be ticked
    // straight away. A change also passes the title and colour that were there when editing began.
    const { rid, sent } = edited
      ? { rid: edited.rid, sent: change(peer, 'tag', edited.rid, fields, { seen: { title: edited.title, color: edited.color } }) }
      : add(peer, 'tag', fields)
    attempt(sent, fields.title)
    begin(null)
    return rid
  }
  /** Whoever has written one, but not added it, means that one too. Gives the id of a new one. */
  const keepWritten = (): readonly string[] => {
    // A blank title is no tag. If the title of an edited tag was emptied, the tag stays as it was.
    if (!isWritten || !title.trim()) return []
    const rid = keep()
    // `keep` has cleared the form, but `edited` is still the value of this render. A changed tag
    // gives no id, as its tick is not to be touched.
    return edited ? [] : [rid]
  }
  const removeTag = async ({ rid, title }: Tag) => {
    // Counts the meetings that carry the tag, for the question that follows. Without a state the
    // count is 0, and the next line leaves before asking.
    const tagged = state?.meetings.filter(({ tags }) => tags.includes(rid)).length ?? 0
    if (!state || !(await ask('modals.confirm.deleteTag', { what: title, effects: [['itemsOfTag', tagged]] }))) return
    deleteMeetingItem(peer, state, rid)
    // Otherwise the form would go on editing a tag that is gone.
    if (edited?.rid === rid) begin(null)
  }
  const save = () => {
    // What was deleted meanwhile is no longer there to be ticked. Until all is here it may only be on its way.
    const left = ticked.filter((rid) => isLoading || state?.tags.some((tag) => tag.rid === rid))
    // With a and b ticked, b deleted meanwhile and a new title still in the form, this gives a and
    // the id of the new tag.
    onChoose?.([...left, ...keepWritten()])
    onClose()
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={isWritten || !equal(ticked, first)}
      width="xs"
      fullScreenBelow="sm"
      titleFormattedMessageId="modals.meeting.tags"
      height="min(640px, 90vh)"
      isBare
      testId="meeting-tags-modal"
      foot={
        onChoose && (
          <Button variant="contained" onPress={save} data-testid="save-tags">
            {text('button.save')}
          </Button>
        )
      }
    >
      <VirtualList
        items={state?.tags ?? []}
        keyOf={({ rid }) => rid}
        rowHeight={44}
        className="px-6 pt-3"
        header={
          <>
            <form
              noValidate
              onSubmit={(event) => {
                event.preventDefault()
                event.stopPropagation()
                if (!title.trim()) return setShowError(true)
                const rid = keep()
                // Only a new tag is ticked by being added; a changed one keeps the tick it had or
                // lacked.
                if (!edited && onChoose) setTicked([...ticked, rid])
              }}
            >
              <TextField
                ref={field}
                labelId="modals.meeting.modal.tagName"
                value={title}
                onChange={setTitle}
                autoFocus
                error={showError && title.trim() === '' ? text('modal.addTag.tagNameShouldNotBeEmpty') : null}
                showError={showError}
                maxLength={50}
                testId="tag-title"
              />
              <ColorField value={color} onChange={(next) => setColor(next ?? GREEN)} />
              <div className="mb-3 flex justify-end gap-2">
                {edited && (
                  <Button color="secondary" onPress={() => begin(null)}>
                    {text('button.cancel')}
                  </Button>
                )}
                <Button type="submit" variant="tonal" data-testid="add-tag">
                  {text(edited ? 'button.save' : 'button.add')}
                </Button>
              </div>
            </form>
            {onChoose && state && state.tags.length > 0 && (
              <p className="mb-1 text-typo-secondary text-xs">{capital(text('modals.meeting.previousTagsTitle'))}</p>
            )}
          </>
        }
      >
        {(tag) => (
          <TagRow
            tag={tag}
            isTicked={onChoose ? ticked.includes(tag.rid) : null}
            onTick={(isOn) => setTicked(isOn ? [...ticked, tag.rid] : ticked.filter((rid) => rid !== tag.rid))}
            onEdit={() => {
              // Pressing edit on the tag already in the form leaves what was typed and only moves
              // the focus.
              if (edited?.rid !== tag.rid) {
                const written = keepWritten()
                if (onChoose) setTicked([...ticked, ...written])
                // Must come after `keepWritten`, which empties the form when it keeps something.
                begin(tag)
              }
              field.current?.focus() // far above a long list it would be out of sight
            }}
            // Until all is here nobody knows what has it.
            onRemove={isLoading ? undefined : () => void removeTag(tag)}
          />
        )}
      </VirtualList>
    </ModalFrame>
  )
}

function TagRow({
  tag,
  isTicked,
  onTick,
  onEdit,
  onRemove,
}: {
  tag: Tag
  /** Null where nothing is chosen. */
  isTicked: boolean | null
  onTick: (isOn: boolean) => void
  onEdit: () => void
  /**
   * Undefined disables the delete button.
   */
  onRemove: (() => void) | undefined
}) {
  const intl = useIntl()
  // While a change is under way a spinner stands in place of both buttons; the tag can still be
  // ticked. The hook comes first in the condition so that it runs on each render.
  const isPending = useIsPending(tag.rid) || tag.isNew
  const label = <ChipLabel text={tag.title} backgroundColor={tag.color || undefined} className="max-w-56" />
  return (
    <div className="flex h-full items-center gap-1" data-testid="tag-row">
      <div className="flex min-w-0 flex-1">
        {isTicked === null ? (
          label
        ) : (
          <CheckboxField value={isTicked} onChange={onTick}>
            {label}
          </CheckboxField>
        )}
      </div>
      {isPending ? (
        <Spinner className="m-2 text-typo-secondary" />
      ) : (
        <>
          <IconButton
            size="small"
            color="secondary"
            aria-label={`${intl.formatMessage({ id: 'common.edit' })}: ${tag.title}`}
            onPress={onEdit}
          >
            <EditIcon className="w-5" />
          </IconButton>
          <IconButton
            size="small"
            color="secondary"
            aria-label={`${intl.formatMessage({ id: 'common.delete' })}: ${tag.title}`}
            onPress={onRemove}
            disabled={!onRemove}
          >
            <DeleteIcon className="w-5" />
          </IconButton>
        </>
      )}
    </div>
  )
}
