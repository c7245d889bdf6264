/*
 * Edits who can reach a group, and its public name, as a draft that is stored on saving. A save
 * first checks that a public group has a name, then asks about consequences that can't be undone,
 * and only then changes the group. Calling off any of these steps returns false and leaves the
 * group as it was.
 */
import { useState } from 'react'
import type { JsGroup } from '../../../api'
import { ask } from '../../../app/modals'
import { useDraft } from '../../kit/components/fields/draft'
import { useUnsaved } from '../../kit/hooks/layers'
import { AccessFields } from '../create/AccessFields'
import { accessOf, changeAccess, linkStart } from '../create/access'
import { isReadByMembers } from './permissions'
import { SavePage } from './SavePage'

export function DialogManagementModalGroupTypeBody({ group, onDone }: { group: JsGroup; onDone: () => void }) {
  // A group without a public name starts with an empty string, so that the field has a text to
  // edit.
  const { fields, set, hasChanges } = useDraft({ access: accessOf(group), shortName: group.shortName ?? '' })
  useUnsaved(hasChanges)
  const [showError, setShowError] = useState(false)
  const change = async () => {
    // The name the group will have afterwards: a name typed before switching away from public
    // doesn't count. If the old one is Team, then team raises no question, as case is ignored,
    // while going private gives an empty name and does.
    const name = fields.access === 'public' ? fields.shortName : ''
    const old = group.shortName
    // Links in old messages, on paper and elsewhere.
    if (old && old.toLowerCase() !== name.toLowerCase()) {
      // The two invisible characters are Unicode isolates, which keep the link running left to
      // right within a right-to-left sentence.
      const link = { id: 'modals.confirm.endPublicLink', values: { link: `\u2066${linkStart()}${old}\u2069` } }
      if (!(await ask(link))) return false
    }
    const { access } = fields
    // Asks only on the way out of private, and only for types whose messages isReadByMembers
    // reports as read by members. Going from public to private passes without this question.
    if (accessOf(group) === 'private' && access !== 'private' && isReadByMembers(group.type)) {
      if (!(await ask({ id: 'modals.confirm.openGroup', values: { access } }))) return false
    }
    await changeAccess(group.id, group, fields.access, fields.shortName)
    return true
  }
  return (
    <SavePage
      save={() => {
        // Without a name nobody could find the group, whatever it calls itself.
        if (fields.access === 'public' && !fields.shortName) {
          // The error shows from the first attempt to save on, so an empty field isn't marked as
          // wrong before that.
          setShowError(true)
          return false
        }
        return change()
      }}
      onDone={onDone}
      isDisabled={!hasChanges}
      failureId={fields.access === 'public' ? 'modals.createGroup.publicIdCreationError' : 'modals.createGroup.UNKNOWN_ERROR'}
    >
      <AccessFields
        {...fields}
        isInNetwork={group.parentId !== null}
        showError={showError}
        onChange={(next) => {
          if (next.access) set('access', next.access)
          // A change may carry just one of the two fields. The name is compared with undefined
          // because an empty string is a real value here: a test for truth would ignore somebody
          // clearing the field.
          if (next.shortName !== undefined) set('shortName', next.shortName)
        }}
      />
    </SavePage>
  )
}
