/*
 * Lists the elements of the sign-up form and opens a dialog to add or change one. `edited` holds
 * null, a tag or 'new'; the latter matches no element, so the dialog starts with a blank one.
 * Saving and deleting replace the whole `signUp` list through `set`, and deleting first asks with
 * the number of sheets that would be affected.
 */
import { FormattedMessage } from 'react-intl'
import { useUpToDate } from '../../../app/history/up-to-date'
import { ask } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import type { FormElement } from '../../../ui/elements/form/element'
import { withRow } from '../../../ui/elements/use-changes'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { useExam } from '../sheets'
import { Words } from '../Words'
import type { TabProps } from './ExamSettingsModal'
import { FormElementAddOrUpdateModal } from './FormElementAddOrUpdateModal'
import { Rows } from './Rows'

/** What participants fill in before or after the exam. Without an element there is no such page. */
export function SignUpTab({ fields, saved, set, gid }: TabProps & { gid: number }) {
  const sheets = useExam({ id: gid })?.sheets ?? []
  // Sheets may still be arriving then, and the count in `remove` would be too low. Deleting is
  // therefore disabled in both the list and the dialog.
  const isLoading = useUpToDate(groupPeer(gid)) === 'loading'
  // An exam without a form is treated like one with an empty form.
  const elements = fields.signUp ?? []
  /** The tag of the element being changed, or a new one. */
  const [edited, setEdited] = useKept<string | 'new' | null>('edited element', null)
  const remove = async (tag: string) => {
    // Counts sheets, not cells, and leaves out empty values. With three sheets, one holding "Ann"
    // for this tag, one an empty text and one no such cell, the result is 1.
    const answered = sheets.filter(({ info }) => info.some((cell) => cell.tag === tag && cell.value !== '')).length
    const what = elements.find((element) => element.tag === tag)?.title
    const isMeant = await ask('modals.confirm.deleteField', { what, effects: [['answersToFormField', answered]] })
    if (isMeant)
      set(
        'signUp',
        elements.filter((element) => element.tag !== tag),
      )
    // The dialog closes only on true.
    return isMeant
  }
  // Elements are matched by tag, the same key that ties the cells of a sheet to them. For a new
  // element, `seen` is the blank one that the dialog began with.
  const save = (element: FormElement, seen: FormElement) => set('signUp', ...withRow(elements, 'tag', element, seen))
  return (
    <>
      {elements.length === 0 && (
        <p className="pb-4 text-center text-sm text-typo-secondary">
          <FormattedMessage id="exam.settings.settingsModal.signupEmpty" />
        </p>
      )}
      <Rows
        rows={elements.map(({ tag, title = '', type }) => ({
          id: tag,
          title,
          kind: <Words id={`exam.formFieldTypes.${type}`} />,
        }))}
        onEdit={setEdited}
        onDelete={isLoading ? undefined : remove}
        onAdd={() => setEdited('new')}
        addTestId="exam-signup-form-update-add-button"
      />
      {edited !== null && (
        <FormElementAddOrUpdateModal
          element={elements.find(({ tag }) => tag === edited)}
          isSaved={saved.signUp?.some(({ tag }) => tag === edited) ?? false}
          taken={elements.map(({ tag }) => tag)}
          onSave={save}
          onDelete={isLoading ? undefined : remove}
          onClose={() => setEdited(null)}
        />
      )}
    </>
  )
}
