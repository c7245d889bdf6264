/*
 * Lets a person choose one of four states for a project and stores the choice as a number in the
 * group's `meta-status` setting. The outer component gets the group through `WithGroup`; the inner
 * one keeps the choice as a draft, which is written only on saving and only if it has changed.
 */
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { changeSetting, setting } from '../../../app/peers/group'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { SettingsFrame, WithGroup } from './SettingsFrame'

/**
 * The place in this list is what gets stored: 'doing' is saved as 1. Reordering would change the
 * meaning of values already saved.
 */
const STATES = ['notStarted', 'doing', 'done', 'canceled'] as const

/** Where the project as a whole stands. */
export default function StatusModal({ gid, ...dialog }: DialogProps<'projectStatus'>) {
  return <WithGroup gid={gid}>{(group) => <Status {...dialog} group={group} />}</WithGroup>
}

function Status({ group, isOpen, onClose }: { group: JsGroup; isOpen: boolean; onClose: () => void }) {
  const intl = useIntl()
  // The draft holds the index as text, like the ids of the options. A group without the setting
  // starts at '0', 'notStarted'.
  const { fields, set, hasChanges } = useDraft<{ status: string }>({ status: setting(group, 'meta-status', '0') })
  return (
    <SettingsFrame
      isOpen={isOpen}
      onClose={onClose}
      titleFormattedMessageId="modals.projectStatus.title"
      save={() => (hasChanges ? changeSetting(group.id, 'meta-status', BigInt(fields.status)) : Promise.resolve())}
    >
      <RadioField
        value={fields.status}
        onChange={(status) => set('status', status ?? '0')}
        options={STATES.map((state, index) => ({
          id: String(index),
          label: intl.formatMessage({ id: `modals.projectStatus.states.${state}` }),
        }))}
      />
    </SettingsFrame>
  )
}
