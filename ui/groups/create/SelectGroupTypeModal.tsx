/*
 * Shows the kinds of group that can be created here, in sections, and opens the dialog for the one
 * that is pressed. offeredKinds narrows the fixed list of kinds by what is enabled, by what the
 * brand has disabled and by whether the new group would be inside a network. The network's id is
 * passed on unchanged to the next dialog.
 */
import { useIntl } from 'react-intl'
import type { GroupTypeName } from '../../../api'
import { getWhitebrandValues } from '../../../app/brand'
import { offeredTypes } from '../../../app/features/registry'
import { openModal } from '../../../app/modals'
import { reportScreenView } from '../../../app/start/metrics'
import { capital } from '../../../app/texts'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { GroupTypeIcon } from '../../kit/components/PeerAvatar'
import type { DialogProps } from '../../main/modals/dialog'
import { useEnabledSubsystems } from '../../main/rail/enabled-subsystems'

/** Kinds whose creation the brand counts. */
const COUNTED: readonly GroupTypeName[] = ['education', 'forum']

/** The kinds that a person may create here, in their groups; groups without any are left out. */
export function offeredKinds(enabled: readonly GroupTypeName[], disabled: readonly string[], isInNetwork: boolean): GroupTypeName[][] {
  // A kind has to pass all three tests, and a network is never offered inside another one. With
  // [['group', 'channel'], ['network']], all enabled and none disabled, the result inside a
  // network is [['group', 'channel']]. The emptied section is dropped, so each one that is left
  // has a first kind, which the component uses as its key.
  return offeredTypes
    .map((kinds) => kinds.filter((type) => enabled.includes(type) && !disabled.includes(type) && !(type === 'network' && isInNetwork)))
    .filter((kinds) => kinds.length > 0)
}

/** The first step to a new group: what it shall be. */
export default function SelectGroupTypeModal({ isOpen, onClose, parentNetworkId = null }: DialogProps<'selectGroupType'>) {
  const intl = useIntl()
  const enabled = useEnabledSubsystems()
  // The brand's list can only take kinds away: one that is disabled there stays out even if it is
  // enabled for the person.
  const groups = offeredKinds(enabled, getWhitebrandValues().features.disabledSubsystems, Boolean(parentNetworkId))
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      titleFormattedMessageId="modals.selectGroupType.title"
      testId="select-group-type-modal"
    >
      {groups.map((kinds) => (
        <div key={kinds[0]} className="grid grid-cols-3 gap-1 border-dividerBorder py-3 not-first:border-t">
          {kinds.map((type) => (
            <button
              key={type}
              type="button"
              data-testid={`group-type-${type}`}
              onClick={() => {
                // This dialog isn't closed here. CreateGroupModal closes it by its name once the
                // group has been made.
                openModal('createGroup', { groupType: type, parentNetworkId })
                // Reported when the kind is chosen, whether or not a group is created afterwards.
                if (COUNTED.includes(type)) reportScreenView(type)
              }}
              className="flex select-none flex-col items-center gap-2 rounded-xl px-1 py-3 text-center text-sm text-typo-primary transition-colors hover:bg-background-backgroundLight"
            >
              <span className="flex size-14 items-center justify-center rounded-full border border-dividerBorder bg-background-backgroundPaper [--icon-color:var(--color-primary)]">
                <GroupTypeIcon type={type} className="w-6" />
              </span>
              {capital(intl.formatMessage({ id: `groupTypes.${type}.name` }))}
            </button>
          ))}
        </div>
      ))}
    </ModalFrame>
  )
}
