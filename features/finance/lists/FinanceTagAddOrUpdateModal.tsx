import { useState } from 'react'
import { useIntl } from 'react-intl'
import { ColorField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { stripAlpha } from '../../../ui/kit/theme/color'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { useBook } from '../book'
import { useEntrySaving } from './use-entry-saving'

const GREY = '#eeeeee'

export default function FinanceTagAddOrUpdateModal({ isOpen, onClose, peer, rid }: DialogProps<'financeTagAddOrUpdate'>) {
  const intl = useIntl()
  const stored = useBook(peer)?.tags.find((tag) => tag.rid === rid)
  const { fields, set, changes } = useDraft({ title: stored?.title ?? '', color: stored ? stripAlpha(stored.color) : GREY, type: 'TAG' })
  const { isBusy, save } = useEntrySaving(peer, 'admin_tag', rid, onClose)
  const [wasTried, setTried] = useState(false)
  const isEmpty = !fields.title.trim()
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.financeTagAddOrUpdate.title"
      submitTextId="button.save"
      onSubmit={() => {
        setTried(true)
        if (!isEmpty) save(fields, changes)
      }}
      isBusy={isBusy}
      testId="finance-tag-modal"
    >
      <TextField
        labelId="modals.financeSourceAddOrUpdate.titleInput"
        value={fields.title}
        onChange={(title) => set('title', title)}
        error={isEmpty ? intl.formatMessage({ id: 'modal.addTag.tagNameShouldNotBeEmpty' }) : null}
        showError={wasTried}
        required
        autoFocus
        testId="finance-tag-title"
      />
      <ColorField value={fields.color} onChange={(color) => color && set('color', color)} />
    </ModalFrame>
  )
}
