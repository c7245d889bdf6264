/*
 * Creates or changes a tag, which is a name and a colour. The common editor does the rest with the
 * draft that is filled here.
 */
import { ColorField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { stripAlpha } from '../../../ui/kit/theme/color'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { useBook } from '../book'
import { EntryEditor } from './EntryEditor'

/**
 * The colour of a new tag until another is picked.
 */
const GREY = '#eeeeee'

export default function FinanceTagAddOrUpdateModal(dialog: DialogProps<'financeTagAddOrUpdate'>) {
  const stored = useBook(dialog.peer)?.tags.find(({ rid }) => rid === dialog.rid)
  // There is no field for `type`, but a new tag is written whole and needs it, because categories
  // are stored as the same kind.
  const draft = useDraft({ title: stored?.title ?? '', color: stored ? stripAlpha(stored.color) : GREY, type: 'TAG' })
  return (
    <EntryEditor
      {...dialog}
      rid={dialog.rid}
      kind="admin_tag"
      draft={draft}
      titleId="modals.financeTagAddOrUpdate.title"
      nameId="modals.financeSourceAddOrUpdate.titleInput"
      emptyId="modal.addTag.tagNameShouldNotBeEmpty"
      testId="finance-tag"
    >
      <ColorField value={draft.fields.color} onChange={(color) => color && draft.set('color', color)} />
    </EntryEditor>
  )
}
