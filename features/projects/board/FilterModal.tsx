/*
 * Lets somebody choose which tasks of a project the board shows. There is no draft: each field
 * reads the filters of the group's board view and writes its change straight back with filterBy,
 * so the board behind the dialog follows and closing has nothing to save. The fields and the foot
 * read the same view separately, which is how clearing in the foot also empties the fields.
 */
import { useIntl } from 'react-intl'
import { useGroup } from '../../../app/peers/live'
import { Button } from '../../../ui/kit/components/Button'
import { SwitchField } from '../../../ui/kit/components/fields/choices'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { MultiSelect } from '../../../ui/kit/components/fields/Select'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { useUsers } from '../../../ui/kit/hooks/entities'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { isConfidentialProjectGroup, normalizeColor, PROJECT_STATUS_ORDER } from '../model'
import { useProject } from '../use-project'
import { filterBy, NO_FILTERS, useBoardView } from '../view'
import { PersonAvatar } from './Person'
import { StatusIcon, useStatusName } from './TaskStatusChip'

/**
 * Ends with a dot, so that a name can follow directly: `menu.projectFilter.filterByStatus`.
 */
const TEXTS = 'menu.projectFilter.'

/** What of the project's tasks the board shows. It follows every choice at once. */
export default function FilterModal({ isOpen, onClose, gid }: DialogProps<'projectFilter'>) {
  // While the group isn't there the frame stands without fields; the foot needs just the `gid` and
  // works already.
  const group = useGroup(gid)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      titleFormattedMessageId="tooltip.toolbar.addFilters"
      // A form's button: it points at a date that is only half typed, and the dialog stays open.
      onSubmit={onClose}
      foot={<Foot gid={gid} />}
    >
      {group && <Fields group={group} />}
    </ModalFrame>
  )
}

function Fields({ group }: { group: NonNullable<ReturnType<typeof useGroup>> }) {
  const statusName = useStatusName()
  const { filters } = useBoardView(group.id)
  // May be missing at first. The lists of people and tags then fall back to empty ones, apart from
  // people already chosen.
  const project = useProject(group)
  // Everybody who has a task, since the members of a large group aren't all loaded, and who is chosen without one.
  const people = useUsers({ ids: [...new Set([...filters.persons, ...(project?.tasks ?? []).flatMap(({ memberIds }) => memberIds)])] })
  // Hands over just the field that changed, such as `{ status }`, so that the controls needn't
  // know of one another.
  const set = (changes: Partial<typeof filters>) => filterBy(group.id, changes)
  // The options for people and tags come from the project itself, while those for the status have
  // a fixed order. The switch for confidential tasks is drawn in confidential projects alone.
  return (
    <>
      <MultiSelect
        labelId={`${TEXTS}filterByStatus`}
        value={filters.status}
        onChange={(status) => set({ status })}
        options={PROJECT_STATUS_ORDER.map((id) => ({
          id,
          label: statusName(id),
          picture: <StatusIcon status={id} />,
        }))}
      />
      <MultiSelect<number>
        labelId={`${TEXTS}filterByPerson`}
        value={filters.persons}
        onChange={(persons) => set({ persons })}
        options={people.map(({ id, completeName }) => ({ id, label: completeName, picture: <PersonAvatar uid={id} /> }))}
      />
      <MultiSelect
        labelId={`${TEXTS}filterByTag`}
        value={filters.tags}
        onChange={(tags) => set({ tags })}
        options={(project?.tags ?? []).map(({ rid, title, color }) => ({
          id: rid,
          label: title,
          picture: <span className="size-3.5 rounded-full" style={{ backgroundColor: normalizeColor(color) }} />,
        }))}
      />
      <div className="grid grid-cols-1 gap-x-3 tablet:grid-cols-2">
        <DateField labelId={`${TEXTS}fromCreationDate`} value={filters.fromCreation} onChange={(fromCreation) => set({ fromCreation })} />
        <DateField
          labelId={`${TEXTS}untilCreationDate`}
          value={filters.untilCreation}
          onChange={(untilCreation) => set({ untilCreation })}
        />
        <DateField labelId={`${TEXTS}fromDueDate`} value={filters.fromDue} onChange={(fromDue) => set({ fromDue })} />
        <DateField labelId={`${TEXTS}untilDueDate`} value={filters.untilDue} onChange={(untilDue) => set({ untilDue })} />
      </div>
      <SwitchField labelId={`${TEXTS}filterByMyTasks`} value={filters.showMine} onChange={(showMine) => set({ showMine })} />
      <SwitchField
        labelId={`${TEXTS}filterByExpireTasks`}
        value={filters.showOnlyExpired}
        onChange={(showOnlyExpired) => set({ showOnlyExpired })}
      />
      {isConfidentialProjectGroup(group) && (
        <SwitchField
          labelId={`${TEXTS}filterByConfidential`}
          value={filters.showConfidential}
          onChange={(showConfidential) => set({ showConfidential })}
        />
      )}
    </>
  )
}

/**
 * Clearing acts at once and leaves the dialog open. Done submits the form, whose handler is the
 * one that closes it.
 */
function Foot({ gid }: { gid: number }) {
  const intl = useIntl()
  const { filters } = useBoardView(gid)
  // The searched text is put back over the empty filters: this dialog has no field for it, so
  // nobody would see here that it was cleared too.
  return (
    <>
      <Button color="secondary" onPress={() => filterBy(gid, { ...NO_FILTERS, text: filters.text })}>
        {intl.formatMessage({ id: `${TEXTS}clearFilters` })}
      </Button>
      <Button type="submit" variant="contained">
        {intl.formatMessage({ id: 'button.done' })}
      </Button>
    </>
  )
}
