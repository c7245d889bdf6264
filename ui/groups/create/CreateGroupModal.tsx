/*
 * Leads through the steps to a new group and then sends it in two parts: make creates the group
 * and opens it, and changeAccess sets who may reach it. If the second part fails, the group is
 * kept in `made`, and the next press repeats only that part. If the first part fails, the same
 * answers are sent again under the same id. The dialog may be closed while this runs, so the code
 * asks isWaiting after each wait before it navigates or closes.
 */
import { useContext, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { useNavigate } from 'react-router'
import { Api, type JsPeer } from '../../../api'
import { checkOnline } from '../../../app/failures'
import { ask, closeModal } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { capital } from '../../../app/texts'
import { SendButton } from '../../elements/SendButton'
import { Button } from '../../kit/components/Button'
import { ColorField } from '../../kit/components/fields/choices'
import { DialogContext, useKept } from '../../kit/components/fields/draft'
import { Select } from '../../kit/components/fields/Select'
import { TextField } from '../../kit/components/fields/TextField'
import { CancelButton, ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'
import { expectField } from '../../kit/page/early-keys'
import { colorToName, nameToColor } from '../../kit/theme/palettes'
import type { DialogProps } from '../../main/modals/dialog'
import { idOf, useSelection } from '../people-selection/selection'
import { useTypeText } from '../type-text'
import { AccessFields } from './AccessFields'
import { type Access, changeAccess } from './access'
import { MembersStep } from './MembersStep'
import { type Step, StepList } from './StepList'

/**
 * The field works with colours; make turns the chosen one back into its name for the setting.
 */
const COLORS = ['blue', 'blue_grey', 'green', 'orange', 'pink', 'purple', 'red', 'teal'].map((name) => nameToColor(name)!)
/**
 * The Select needs an id for the choice of no organisation. It becomes null in parentId and isn't
 * sent.
 */
const NO_ORGANISATION = 'default'

/**
 * Makes a group of any kind. It stays open until the group is there, so that nothing typed is lost when the service refuses.
 */
export default function CreateGroupModal({ isOpen, onClose, groupType: type, parentNetworkId, extArr }: DialogProps<'createGroup'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const typeText = useTypeText()
  const dialog = useContext(DialogContext)
  const navigate = useNavigate()
  const isNetwork = type === 'network'
  const [step, setStep] = useKept('step', 0)
  const [title, setTitle] = useKept('title', '')
  const members = useSelection()
  const [access, setAccess] = useKept<Access>('access', 'private')
  const [shortName, setShortName] = useKept('shortName', '')
  // Read once, at the first render, so the list cannot change under the person choosing. When it
  // is empty, its step is left out.
  const [organs] = useState(() => (isNetwork ? Api.getGroupsByType('organ').filter(({ isMember }) => isMember) : []))
  const [organ, setOrgan] = useKept('organ', NO_ORGANISATION)
  const [color, setColor] = useKept<string | null>('color', COLORS[0]!)
  /** The group that is there already, while only its public name was refused. */
  const [made, setMade] = useKept<JsPeer | null>('made', null)
  /** Whoever loads the page anew while the group is made, and presses again, gets that one. */
  const [asked, setAsked] = useKept<{ rid: string; what: string } | null>('asked', null)
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<'group' | 'name' | null>(null)
  const [showError, setShowError] = useState(false)
  /** A refused name brings the keyboard back into its field. */
  const [refusals, setRefusals] = useState(0)

  /** False once the dialog is closed. A group that is made after that isn't opened. */
  const isWaiting = useRef(true)
  const close = () => {
    // Set before onClose, so that a creation still under way finds it when its answer arrives.
    isWaiting.current = false
    onClose()
  }
  // A network belongs to the chosen organisation: 'default' gives null, '17' gives '17'. Any other
  // kind belongs to the network it is created in.
  const parentId = isNetwork ? (organ === NO_ORGANISATION ? null : organ) : parentNetworkId
  // Once the group is there, its title is no longer sent, so an empty one doesn't hold up the
  // access.
  const isComplete = title.trim() !== '' || made !== null
  // Index of the access step in `steps`. It holds for each kind because the steps that may be left
  // out come after it; a step put in before it has to change this number.
  const accessStep = 2
  /** Whoever types on after the last press means the new conversation. A public name may be refused, and its field takes the keyboard. */
  const isTypedAhead = (type === 'group' || type === 'channel') && access !== 'public'

  /** Makes it and opens it. */
  const make = async (): Promise<JsPeer> => {
    const settings = isNetwork && color ? [Api.createExtString('meta-network-color', colorToName(color)!)] : []
    // MembersStep puts the people it adds together in front of those chosen earlier. Reversed, the
    // earlier ones go first.
    const chosen = members.chosen.map(idOf).reverse()
    // What the creation depends on, as text to compare. Access and public name are missing because
    // they are set later, by changeAccess. A second press with the title `Team` unchanged uses the
    // old id again; after a change to `Team 2` a new id is made.
    const what = JSON.stringify([title.trim(), chosen, parentId, color])
    const rid = asked?.what === what ? asked.rid : Api.createRandomId()
    // Kept before the request goes out, so that the id is there for the next press even if no
    // answer comes.
    setAsked({ rid, what })
    const peer = await Api.createGroup(title.trim(), null, chosen, type, parentId, [...settings, ...(extArr ?? [])], rid)
    if (isWaiting.current) {
      closeModal('selectGroupType')
      closeModal('dialogInfo')
      // A new network 12 opens at `/im/n12`, a group made inside network 12 at `/im/n12/` and its
      // key, and any other at `/im/` and its key.
      void navigate(isNetwork ? `/im/n${peer.id}` : parentNetworkId ? `/im/n${parentNetworkId}/${peer.key}` : `/im/${peer.key}`)
    }
    return peer
  }

  const create = async () => {
    // A missing public name is found before anything is sent. The step with its field opens, and
    // the error is shown there.
    if (access === 'public' && !shortName) {
      setStep(accessStep)
      setShowError(true)
      return
    }
    // By the keyboard, too.
    if (!checkOnline()) return
    setBusy(true)
    setError(null)
    // A group from an earlier press, if only its access failed. It skips make, which would create
    // a second one or open it again.
    let peer = made
    try {
      if (!peer) {
        const making = make()
        // Needs the promise while the group is still being made, so it comes before the await.
        if (isTypedAhead) expectField(making)
        peer = await making
      }
      // A new group is taken as having no public name and no access for its network. 'private'
      // therefore sends nothing, 'internal' only the access, and 'public' only the name.
      await changeAccess(peer.id, { shortName: null, accessInParent: false }, access, shortName)
      // make has closed the dialogs around this one. This one closes only now, since the access
      // could still be refused.
      if (isWaiting.current) onClose()
    } catch (failure) {
      console.error('The group was not created as wanted', failure)
      // A closed dialog cannot show the error at its place, so a notice tells it and the dialog
      // opens again.
      if (!isWaiting.current) {
        tell('common.simpleError')
        return dialog?.reopen()
      }
      setMade(peer)
      // Without a peer the creation itself failed, and the message stands in the foot. With one,
      // only the access failed, and the message goes to the name field.
      setError(peer ? 'name' : 'group')
      if (peer) {
        setStep(accessStep)
        // The count is the key of AccessFields. A new key mounts it again, and so autoFocus on the
        // name field takes effect once more.
        setRefusals((count) => count + 1)
      }
      setBusy(false)
    }
  }

  const steps: (Step | false)[] = [
    {
      id: 'name',
      title: text(`modals.createGroup.setGroupName.${type}`),
      content: (
        <TextField
          labelId={`modals.createGroup.groupName.${type}`}
          value={title}
          onChange={setTitle}
          autoFocus
          maxLength={50}
          testId="createGroup-groupName"
        />
      ),
    },
    {
      id: 'members',
      title: text(`modals.createGroup.setGroupMembers.${type}`),
      content: <MembersStep selection={members} isInNetwork={Boolean(parentNetworkId)} />,
    },
    {
      id: 'access',
      title: typeText('modals.createGroup.setGroupType.type', type),
      content: (
        <AccessFields
          key={refusals}
          access={access}
          shortName={shortName}
          isInNetwork={Boolean(parentNetworkId) && !isNetwork}
          error={error === 'name' ? text('modals.createGroup.groupTypeError') : null}
          showError={showError}
          onChange={(fields) => {
            if (fields.access) setAccess(fields.access)
            // Compared with undefined, because an empty name is a change too: the field was
            // cleared.
            if (fields.shortName !== undefined) setShortName(fields.shortName)
            setError(null)
          }}
        />
      ),
    },
    organs.length > 0 && {
      id: 'organ',
      title: text('modals.createGroup.setNetworkOrganization'),
      content: (
        <Select
          value={organ}
          onChange={(next) => setOrgan(next ?? NO_ORGANISATION)}
          options={[
            { id: NO_ORGANISATION, label: text('modals.createGroup.networkDefaultOrganization') },
            ...organs.map(({ id, name }) => ({ id: String(id), label: name })),
          ]}
        />
      ),
    },
    isNetwork && {
      id: 'color',
      title: text('modals.createGroup.setNetworkColor'),
      content: <ColorField value={color} onChange={setColor} colors={COLORS} />,
    },
  ]
  // Drops the steps that don't apply. A network has five with organisations to choose from and
  // four without; other kinds have three.
  const shown = steps.filter((one) => one !== false)
  const isLast = step === shown.length - 1

  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={close}
      // Closing asks first once something was typed or chosen.
      isBusy={isBusy}
      hasChanges={title.trim() !== '' || members.chosen.length > 0}
      {...(!made && {
        // While the request runs, closing isn't questioned. Once the group is made the question is
        // left out, as it offers not to create it.
        canClose: () => isBusy || ask({ id: 'modals.createGroup.leave', values: { type } }, { answerId: 'modals.createGroup.dontCreate' }),
      })}
      width="xs"
      fullScreenBelow="sm"
      title={made ? title.trim() : capital(text(`modals.createGroup.title.${type}`))}
      testId="create-group-modal"
      onSubmit={() => {
        // Submitting goes one step on and creates only at the last one, or at any step once the
        // group is made. The button in the foot creates from every step.
        if (!isLast && !made) {
          if (isComplete) setStep(step + 1)
        } else if (isComplete) void create()
      }}
      foot={
        <>
          {error === 'group' && (
            <Typography role="alert" variant="caption" color="error" className="w-full">
              {text('common.simpleError')}
            </Typography>
          )}
          <CancelButton />
          <SendButton
            textId={made ? 'button.save' : `button.createGroup.${type}`}
            isBusy={isBusy}
            disabled={!isComplete}
            onPress={() => void create()}
            data-testid="create-group-confirm-button"
          />
        </>
      }
    >
      <StepList
        steps={shown.map((one, index) => ({
          ...one,
          content: (
            <>
              {one.content}
              {!made && (
                <div className="flex gap-2 pt-3">
                  {index < shown.length - 1 && (
                    <Button type="submit" variant="tonal" disabled={!isComplete} data-testid="create-group-next-button" className="px-4">
                      {text('button.next')}
                    </Button>
                  )}
                  {index > 0 && (
                    <Button color="secondary" onPress={() => setStep(index - 1)} className="px-3 first:-ms-3">
                      {text('button.previous')}
                    </Button>
                  )}
                </div>
              )}
            </>
          ),
        }))}
        current={step}
        isOpenable={() => isComplete && !made}
        onChange={setStep}
      />
    </ModalFrame>
  )
}
