/*
 * Edits the name, description, colour and header picture of a group as a draft, which is sent when
 * it is saved. Saving runs in steps, picture first, then the texts, then the colour, and the
 * dialog closes only after the last one. A step that fails ends the run, and the dialog stays open
 * with its error. The avatar stands apart from the draft: its changes go out by themselves,
 * without saving.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { useLocation } from 'react-router'
import { Api, type JsGroup } from '../../../api'
import { mustBeOnline } from '../../../app/account/online'
import { changeUi } from '../../../app/frame/ui'
import { agreed, replaceText } from '../../../app/own-requests'
import { changeSetting, setting } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { routeNetworkId } from '../../../app/peers/routes'
import { capital, localizeDigits } from '../../../app/texts'
import { changeAvatar } from '../../account/profile/change-avatar'
import { EditableAvatar } from '../../elements/avatar/EditableAvatar'
import { Failure } from '../../kit/components/Failure'
import { ColorField } from '../../kit/components/fields/choices'
import { useDraft, useKept } from '../../kit/components/fields/draft'
import { PictureField } from '../../kit/components/fields/FileField'
import { TextField } from '../../kit/components/fields/TextField'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { useRequest } from '../../kit/hooks/request'
import { AVATAR_PLACEHOLDER_COLORS, colorToName, nameToColor } from '../../kit/theme/palettes'
import type { DialogProps } from '../../main/modals/dialog'
import { mayEdit, useRight } from '../right'
import { useTypeText } from '../type-text'
import { changeNetworkImage, useNetworkImage } from './network-image'

const LONGEST_TITLE = 50
const LONGEST_ABOUT = 254

/**
 * A stored name that the palette doesn't know gives null, so the field begins without a colour.
 */
const storedColor = (group: JsGroup) => nameToColor(setting(group, 'meta-network-color', 'blue')) ?? null

/** Name, description and picture of a group; of a network also its colour and header picture. */
export default function EditGroupModal({ isOpen, onClose, gid }: DialogProps<'editGroup'>) {
  const group = useGroup(gid)
  // Draws nothing while the group isn't there. The form is a component of its own because its
  // draft needs the group's values at the first render.
  return group && <EditGroup group={group} isOpen={isOpen} onClose={onClose} />
}

function EditGroup({ group, isOpen, onClose }: { group: JsGroup; isOpen: boolean; onClose: () => void }) {
  const intl = useIntl()
  const typeText = useTypeText()
  const { pathname } = useLocation()
  const isNetwork = group.type === 'network'
  // `changes` is read below as holding undefined for a field left as it was; `seen` goes along
  // with the texts as what they replace.
  const { fields, set, changes, seen, hasChanges } = useDraft({ title: group.name, about: group.about ?? '', color: storedColor(group) })
  const image = useNetworkImage(group)
  /** Undefined while it is left as it is, null once it is taken away. */
  const [newImage, setNewImage] = useKept<File | null | undefined>('picture', undefined)
  // Compared with undefined, since null is a change as well: the picture was taken away.
  const isChanged = hasChanges || newImage !== undefined
  // May turn false while the dialog is open. With something changed, the dialog then stays, but
  // saving is disabled and the foot says why.
  const isAllowed = group.isMember && mayEdit(group)
  // What was written stays there to be copied.
  useRight(isAllowed || isChanged, onClose)
  const [showError, setShowError] = useState(false)

  // Spreading counts code points, not UTF-16 units, so an emoji whose length is 2 counts as one. A
  // title of 50 passes, and one of 51 gets the message.
  const tooLong = (text: string, max: number) =>
    [...text].length > max
      ? intl.formatMessage({ id: 'modals.formFieldAddOrUpdate.maxNumberOfCharacter' }, { max: localizeDigits(max) })
      : null
  // The order matters: the fields below take their message by index, 0 for the title and 1 for the
  // description.
  const problems = [tooLong(fields.title, LONGEST_TITLE), tooLong(fields.about, LONGEST_ABOUT)] as const

  const { isBusy, error, run } = useRequest('The group was not changed', async () => {
    // Colour and picture are settings, which don't wait.
    if (newImage !== undefined || changes.color) mustBeOnline()
    if (newImage !== undefined) {
      await changeNetworkImage(group.id, newImage)
      // Cleared as soon as it is sent. If a later step fails, the next press doesn't send the
      // picture again.
      setNewImage(undefined)
    }
    // Undefined means unchanged and sends nothing. An emptied description is '' and is sent; an
    // empty title cannot get here, because saving is disabled for it.
    const [title, about] = [changes.title?.trim(), changes.about]
    await agreed([
      ...(title === undefined ? [] : [replaceText('editGroupTitle', [group.id, title], { words: title, seen: seen.title ?? '' })]),
      ...(about === undefined ? [] : [replaceText('editGroupAbout', [group.id, about], { words: about, seen: seen.about ?? '' })]),
    ])
    // Passes over null as well as undefined, so only a chosen colour is stored.
    if (changes.color) {
      await changeSetting(group.id, 'meta-network-color', colorToName(changes.color)!)
      // Inside the network the whole screen wears its colour.
      if (routeNetworkId(pathname) === String(group.id)) changeUi({ primaryColor: changes.color })
    }
    onClose()
  })
  const save = () => {
    // Messages about length stay hidden until the first attempt to save. A text that is too long
    // stops it here, before any request.
    setShowError(true)
    if (!problems.some(Boolean)) void run()
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={isChanged}
      width="xs"
      fullScreenBelow="sm"
      title={capital(typeText('menu.groupActions.edit', group.type))}
      onSubmit={save}
      submitTextId="button.save"
      isBusy={isBusy}
      isSubmitDisabled={fields.title.trim() === '' || !isChanged || !isAllowed}
      testId="edit-group-modal"
    >
      <div className="flex justify-center pt-2 pb-5">
        <EditableAvatar
          size="xxl"
          bigAvatar={group.bigAvatar}
          name={group.name}
          placeholder={group.placeholder}
          onChange={(picture) => changeAvatar(groupPeer(group.id), picture)}
          onRemove={() => Api.removeGroupAvatar(group.id)}
        />
      </div>
      <TextField
        labelId="modals.editGroup.titleInput"
        value={fields.title}
        onChange={(title) => set('title', title)}
        required
        autoFocus
        error={problems[0]}
        showError={showError}
        testId="editGroup-title"
      />
      <TextField
        labelId="modals.editGroup.about"
        value={fields.about}
        onChange={(about) => set('about', about)}
        lines={3}
        error={problems[1]}
        showError={showError}
        testId="editGroup-about"
      />
      {isNetwork && (
        <>
          <ColorField
            labelId="modals.editGroup.color"
            value={fields.color}
            onChange={(color) => set('color', color)}
            colors={AVATAR_PLACEHOLDER_COLORS}
          />
          <PictureField
            labelId="modals.editGroup.networkImage"
            value={newImage === undefined ? image : newImage}
            onChange={setNewImage}
            isRound={false}
          />
        </>
      )}
      <Failure error={isAllowed ? error : true} {...(!isAllowed && { textId: 'rights.taken' })} />
    </ModalFrame>
  )
}
