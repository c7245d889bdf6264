/*
 * Shows the tags of a group through the common list, each as a chip in its own colour. Adding and
 * editing open the tag editor.
 */
import { openModal } from '../../../app/modals'
import { ChipLabel } from '../../../ui/kit/components/ChipLabel'
import { stripAlpha } from '../../../ui/kit/theme/color'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { useBook } from '../book'
import { EntryList } from './EntryList'

/**
 * A transaction can have several tags, so it belongs to a tag if any of them matches, and may be
 * counted for more than one.
 */
export default function FinanceTagsModal({ peer, ...frame }: DialogProps<'financeTags'>) {
  return (
    <EntryList
      {...frame}
      peer={peer}
      titleId="modals.dialogInfo.group.finance.tags"
      questionId="modals.confirm.deleteTag"
      effect="itemsOfTag"
      belongs={({ tags }, rid) => tags.some((tag) => tag.rid === rid)}
      icon="Tag"
      entries={useBook(peer)?.tags}
      edit={(rid) => openModal('financeTagAddOrUpdate', { peer, ...(rid && { rid }) })}
      testId="finance-tags"
    >
      {({ title, color }) => <ChipLabel text={title} backgroundColor={stripAlpha(color)} className="h-7 max-w-full text-sm" />}
    </EntryList>
  )
}
