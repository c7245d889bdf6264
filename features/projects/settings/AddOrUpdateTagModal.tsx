/*
 * Edits title and colour of a label in one draft, or collects them for a new one when there is no
 * `tagId`. The shell calls `save`, which answers false for a blank title and otherwise gives a
 * promise to hand over. The error text follows the title on each render, but is shown from the
 * first attempt to save onwards.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { groupPeer } from '../../../app/peers/peer'
import { ColorField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { MATERIAL_600_COLORS } from '../../../ui/kit/theme/palettes'
import { normalizeColor } from '../model'
import { useProject } from '../use-project'
import { addTag, updateTag } from '../writes'
import { ProjectSettingsDialogShell, withGroup } from './ProjectSettingsDialogShell'

/** Name and colour of a label, or a new label. */
export default withGroup<'addOrUpdateTag'>(function AddOrUpdateTagModal({ group, dialog: { tagId, isOpen, onClose } }) {
  const intl = useIntl()
  const peer = groupPeer(group.id)
  const tag = useProject(group)?.tags.find(({ rid }) => rid === tagId)
  // Seven characters are a # and six hex digits, so an alpha pair behind them is cut: "#757575ff"
  // would become "#757575". A new label starts with the grey given here.
  const color = normalizeColor(tag?.color ?? '#757575').slice(0, 7)
  const { fields, set, changes, seen, hasChanges } = useDraft({ title: tag?.title ?? '', color })
  const [showError, setShowError] = useState(false)
  const title = fields.title.trim()
  const save = () => {
    // Must come before the check below, or a refused save would leave the dialog open without
    // saying why.
    setShowError(true)
    if (!title) return false
    if (!tagId) return addTag(peer, title, fields.color)
    // No changes must give a resolved promise and not false: the shell takes false for missing
    // input and would keep the dialog open.
    return hasChanges ? updateTag(peer, tagId, changes, seen) : Promise.resolve()
  }
  return (
    <ProjectSettingsDialogShell
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      titleFormattedMessageId={`modals.addOrUpdateTag.${tagId ? 'updateTitle' : 'addTitle'}`}
      save={save}
      isItem
    >
      <TextField
        labelId="modal.addOrUpdateList.title"
        value={fields.title}
        onChange={(next) => set('title', next)}
        error={title ? null : intl.formatMessage({ id: 'modal.addTag.tagNameShouldNotBeEmpty' })}
        showError={showError}
        required
        autoFocus
        testId="tag-title"
      />
      <ColorField
        value={fields.color}
        onChange={(next) => set('color', next ?? color)}
        // Another program's colour stays a choice.
        colors={MATERIAL_600_COLORS.some((one) => one === color.toLowerCase()) ? MATERIAL_600_COLORS : [color, ...MATERIAL_600_COLORS]}
      />
    </ProjectSettingsDialogShell>
  )
})
