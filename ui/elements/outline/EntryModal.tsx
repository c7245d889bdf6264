/*
 * Edits one outline entry, or makes a new one when no entry is given. The draft holds plain
 * strings, which are turned into the item's own form only on submit. A newly chosen picture is
 * uploaded first, because the saved item refers to the uploaded file by its id and hash. After
 * that the save is handed over without being awaited here. People outside the group see the
 * fields, but can neither submit nor delete.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { Json } from '../../../api/exact-json'
import { answerNow } from '../../../app/account/online'
import { upload } from '../../../app/chat/upload'
import { useGroup } from '../../../app/peers/live'
import type { UiPeer } from '../../../app/peers/peer'
import { capital } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { useDraft, useKept } from '../../kit/components/fields/draft'
import { PictureField } from '../../kit/components/fields/FileField'
import { Select } from '../../kit/components/fields/Select'
import { TextField } from '../../kit/components/fields/TextField'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { useHandingOver } from '../use-saving'
import { askToDelete } from './deleting'
import { usePictureUrl } from './EntryPicture'
import type { Entry } from './entries'

/** The fields that a person changed, in the form in which the item keeps them; null takes one away. */
export interface EntryChanges {
  /**
   * A field left out stays as it was, which differs from null.
   */
  title?: string
  description?: string | null
  section_id?: string | null
  avatar_info?: Json
}

export interface EntryModalProps {
  peer: UiPeer
  titleId: string
  /** Below the description. */
  hintId?: string
  /** None for a new one. */
  entry?: Entry | undefined
  /** Where a new one begins. */
  sectionId?: string | undefined
  /** To choose from; none for what can't stand in one. */
  sections?: readonly Entry[] | undefined
  /** How many entries stand in a section. */
  inside?: number | undefined
  hasPicture?: boolean
  /** `seen`: the same fields before the person changed them. Resolves once the service has it; nobody waits for that here. */
  save(changes: EntryChanges, seen: EntryChanges): Promise<void>
  /**
   * Called only after the person has agreed to the deletion. The modal closes right after it,
   * without waiting for a result.
   */
  remove(): void
  isOpen: boolean
  onClose: () => void
}

/**
 * Stands for "no section" among the options. The draft keeps an empty string for that, so the
 * value is swapped on the way into the Select and back again on the way out.
 */
const NO_SECTION = 'none'

/** Title, description, place and picture of one entry of an outline. */
export function EntryModal({
  peer,
  titleId,
  hintId = 'modals.EducationAddOrUpdateItem.descriptionHelper',
  entry,
  sectionId = '',
  sections,
  inside,
  hasPicture,
  save,
  remove,
  isOpen,
  onClose,
}: EntryModalProps) {
  const intl = useIntl()
  // An existing entry brings its own section; sectionId counts only for a new one. Missing texts
  // become empty strings, so that the fields always have a string to show.
  const stored = { title: entry?.title ?? '', description: entry?.description ?? '', section: entry ? entry.sectionId : sectionId }
  const { fields, set, changes, seen, hasChanges } = useDraft(stored)
  // The stored picture, shown only while picture is undefined. Once it is null the field is empty,
  // and a chosen file takes its place.
  const url = usePictureUrl(entry?.picture ?? null)
  /** Undefined while it is left as it is, null once it is taken away. */
  const [picture, setPicture] = useKept<File | null | undefined>('picture', undefined)
  const [progress, setProgress] = useState<number>()
  // Turned on by the first attempt to submit, so an untouched new form doesn't begin with an
  // error.
  const [showError, setShowError] = useState(false)
  const handOver = useHandingOver(onClose)
  // Undefined while the group isn't known, which counts as not being a member.
  const isMember = useGroup(peer.id)?.isMember
  const [state, setState] = useState<'idle' | 'sending' | 'failed'>('idle')

  // Keeps absent fields absent, so a partial draft gives partial changes. For example { title: '
  // Optics ', description: ' ' } becomes { title: 'Optics', description: null }. The section is
  // passed on only where sections can be chosen, and an empty one becomes null.
  const toItem = ({ title, description, section }: Partial<typeof stored>): EntryChanges => ({
    ...(title !== undefined && { title: title.trim() }),
    ...(description !== undefined && { description: description.trim() || null }),
    ...(sections && section !== undefined && { section_id: section || null }),
  })
  const submit = async () => {
    setShowError(true)
    // A title of spaces alone counts as empty, since it would be trimmed to nothing.
    if (!fields.title.trim()) return
    // Three cases: undefined leaves the picture out of the changes, null takes it away, and an
    // object names the newly uploaded file.
    let avatar_info: Json | undefined
    if (picture) {
      setState('sending')
      setProgress(0)
      try {
        const file = await answerNow(upload(peer, picture).done)
        avatar_info = {
          avatar_id: String(file.fileId),
          avatar_hash: String(file.accessHash),
          avatar_size: file.fileSize,
          avatar_name: file.fileName,
        }
      } catch (error) {
        console.error('The picture was not sent', error)
        setProgress(undefined)
        // Nothing has been saved at this point. The form stays open with its fields and the chosen
        // file, so submitting again repeats the upload.
        return setState('failed')
      }
    } else if (picture === null) avatar_info = null
    // A new entry sends all its fields, an existing one only those that changed. The earlier
    // values go through the same conversion, so both arguments can be compared field by field.
    handOver(save({ ...toItem(entry ? changes : fields), ...(avatar_info !== undefined && { avatar_info }) }, toItem(seen)))
  }

  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges || picture !== undefined}
      isBusy={state === 'sending'}
      width="xs"
      fullScreenBelow="sm"
      titleFormattedMessageId={titleId}
      onSubmit={isMember ? () => void submit() : undefined}
      testId="entry-modal"
      foot={
        isMember && (
          <>
            {entry && (
              <Button
                color="error"
                className="me-auto"
                data-testid="entry-modal-delete"
                onPress={async () => {
                  // Declining leaves the modal open with the draft as it was.
                  if (!(await askToDelete(peer, entry, inside))) return
                  remove()
                  onClose()
                }}
              >
                {intl.formatMessage({ id: 'button.delete' })}
              </Button>
            )}
            <Button
              type="submit"
              variant="contained"
              isBusy={state === 'sending'}
              disabled={Boolean(entry) && !hasChanges && picture === undefined}
              data-testid="submit-button"
            >
              {intl.formatMessage({ id: 'button.save' })}
            </Button>
          </>
        )
      }
    >
      {!isMember && (
        <p role="alert" className="mb-3 text-error text-sm">
          {intl.formatMessage({ id: 'compose.notGroupMember' })}
        </p>
      )}
      {hasPicture && (
        <PictureField
          value={picture === undefined ? url : picture}
          onChange={(next) => {
            setPicture(next)
            // Another choice clears the failure mark that belonged to the previous file.
            setState('idle')
          }}
          isRound={Boolean(sections)}
          hasFailed={state === 'failed'}
          {...(progress !== undefined && state === 'sending' && { progress })}
          testId="education-avatar-select"
        />
      )}
      <TextField
        labelId="modals.EducationAddOrUpdateItem.title"
        hint={intl.formatMessage({ id: 'modals.EducationAddOrUpdateItem.titleHelper' })}
        value={fields.title}
        onChange={(title) => set('title', title)}
        error={fields.title.trim() ? null : intl.formatMessage({ id: 'formValidation.isRequired' })}
        showError={showError}
        required
        autoFocus
        testId="EducationAddOrUpdateItem-title"
      />
      <TextField
        labelId="modals.EducationAddOrUpdateItem.description"
        hint={intl.formatMessage({ id: hintId })}
        value={fields.description}
        onChange={(description) => set('description', description)}
        lines={2}
        testId="EducationAddOrUpdateItem-desc"
      />
      {sections && sections.length > 0 && (
        <Select
          labelId="modals.EducationAddOrUpdateItem.section"
          value={fields.section || NO_SECTION}
          onChange={(section) => set('section', !section || section === NO_SECTION ? '' : section)}
          options={[
            { id: NO_SECTION, label: capital(intl.formatMessage({ id: 'common.none' })) },
            ...sections.map(({ rid, title }) => ({ id: rid, label: title })),
          ]}
          testId="EducationAddOrUpdateItem-sections"
        />
      )}
    </ModalFrame>
  )
}
