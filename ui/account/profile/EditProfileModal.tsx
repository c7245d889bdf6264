/*
 * Lets people edit their own name, username and bio, and sends only the groups that changed.
 * Fields live in a draft, and save asks for confirmation, starts the requests together and then
 * sorts their outcomes. A refused username is shown at its field, other failures below the form.
 * The dialog may be closed while requests are still running, so save checks whether it is shown
 * before it closes or reopens it.
 */
import { useContext, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { whileOnline } from '../../../app/account/online'
import { ask } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { replaceText, request } from '../../../app/own-requests'
import { useCurrentUser } from '../../../app/peers/live'
import { Failure } from '../../kit/components/Failure'
import { DialogContext, useDraft } from '../../kit/components/fields/draft'
import { TextField } from '../../kit/components/fields/TextField'
import { ModalFrame } from '../../kit/components/ModalFrame'
import type { DialogProps } from '../../main/modals/dialog'

/** What is wrong with a username, as a text id. */
export function nickProblem(nick: string): string | null {
  // An empty username is allowed and skips the length rule.
  if (nick === '') return null
  // Spreading counts whole characters, so an emoji made of one surrogate pair counts as 1, not 2.
  const { length } = [...nick]
  if (length < 5 || length > 32) return 'modal.profile.errors.nick.length'
  // Only Latin letters, digits and the underscore pass: "ab-cd" is long enough but fails here.
  return /^\w+$/.test(nick) ? null : 'modal.profile.errors.nick.chars'
}

/**
 * Errors without a tag, and a thrown null, give undefined, which save counts as a general failure
 * and not as a taken username.
 */
const tagOf = (error: unknown) => (error as { tag?: string } | null)?.tag

/** Name, username and bio, as others see them. */
export default function EditProfileModal({ isOpen, onClose }: DialogProps<'editProfile'>) {
  const intl = useIntl()
  const user = useCurrentUser()
  const { fields, set, changes, seen, hasChanges } = useDraft({
    name: user?.name ?? '',
    surname: user?.surname ?? '',
    nick: user?.nick ?? '',
    about: user?.about ?? '',
  })
  const [isSaving, setSaving] = useState(false)
  // The refused username itself, not a flag: the error goes away once the field differs and
  // returns if the same name is typed again.
  const [takenNick, setTakenNick] = useState<string | null>(null)
  const [hasFailed, setFailed] = useState(false)
  // What was begun goes on when the dialog is closed. After a failure it is open again.
  const dialog = useContext(DialogContext)
  // A running save keeps the isOpen of the draw it started in; the ref tells it the present one.
  const isShown = useRef(isOpen)
  isShown.current = isOpen
  const text = (id: string | null) => id && intl.formatMessage({ id })

  // An unchanged username is not checked, so an old one that breaks these rules does not block
  // saving the other fields.
  const wrongNick = changes.nick === undefined ? null : nickProblem(fields.nick)
  // Only wrongNick disables the button; a username refused as taken can be sent again.
  const nickError = wrongNick ?? (fields.nick === takenNick ? 'modal.profile.errors.nick.duplicate' : null)

  const save = async () => {
    if (!(await ask('modals.confirm.editProfile'))) return
    setSaving(true)
    setFailed(false)
    setTakenNick(null)
    const about = fields.about.trim()
    // Only what was changed: the rest may have been changed on another device meanwhile.
    const edits = {
      name: (changes.name ?? changes.surname) !== undefined && request('editMyName', [fields.name.trim(), fields.surname.trim()]),
      nick: changes.nick !== undefined && request('editMyNick', [fields.nick]),
      about: changes.about !== undefined && replaceText('editMyAbout', [about], { words: about, seen: seen.about ?? '' }),
    }
    // The requests are already under way here. Unchanged groups are false and count as fulfilled,
    // and one refusal does not hide the outcomes of the others.
    const work = Promise.allSettled(Object.values(edits))
    // On false the person is told and the dialog closes, but save goes on waiting for the outcomes
    // below.
    if (!(await whileOnline(work))) {
      tell('common.savedLater')
      onClose()
    }
    const outcomes = await work
    const isDone = outcomes.every(({ status }) => status === 'fulfilled')
    // Object.keys and Object.values share one order, so at finds the outcome that belongs to name.
    for (const [at, name] of Object.keys(edits).entries()) {
      const outcome = outcomes[at]!
      if (outcome.status === 'fulfilled') continue
      console.error(`The ${name} was not changed`, outcome.reason)
      // The service refuses a username for one reason that we did not check.
      if (name === 'nick' && tagOf(outcome.reason) && tagOf(outcome.reason) !== 'INTERNAL_ERROR') setTakenNick(fields.nick)
      else setFailed(true)
    }
    setSaving(false)
    if (isDone) {
      if (isShown.current) onClose()
    } else if (!isShown.current) {
      // Closed meanwhile, so the error inside the dialog would go unseen: a notice tells of it and
      // the dialog is reopened if there is a context for it.
      tell('menu.errors.UNKNOWN_ERROR')
      dialog?.reopen()
    }
  }

  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      width="xs"
      titleFormattedMessageId="modals.editProfile.title"
      onSubmit={() => void save()}
      submitTextId="button.save"
      isBusy={isSaving}
      isSubmitDisabled={!hasChanges || Boolean(wrongNick) || fields.name.trim() === ''}
      testId="edit-profile"
    >
      <TextField
        labelId="modals.editProfile.name"
        value={fields.name}
        onChange={(value) => set('name', value)}
        required
        autoFocus
        disabled={user?.isVerified}
        testId="profile-name"
      />
      <TextField
        labelId="modals.editProfile.surname"
        value={fields.surname}
        onChange={(value) => set('surname', value)}
        disabled={user?.isVerified}
        testId="profile-surname"
      />
      <TextField
        labelId="modals.editProfile.nick"
        value={fields.nick}
        onChange={(value) => set('nick', value)}
        prefix="@"
        isLatin
        error={text(nickError)}
        showError
        testId="profile-nick"
      />
      <TextField
        labelId="modals.editProfile.bio"
        value={fields.about}
        onChange={(value) => set('about', value)}
        lines={3}
        testId="profile-bio"
      />
      <Failure error={hasFailed} textId="menu.errors.UNKNOWN_ERROR" />
    </ModalFrame>
  )
}
