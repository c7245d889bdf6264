/*
 * Edits a page's title and the optional web address in `validationUrl`. The page is fixed as it
 * was on opening, and goes back to the caller beside the new version so that the two can be
 * compared. A wrong address blocks saving.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { isWebPage } from '../../../app/host'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { FormPage } from '../definition'

export function FormPageUpdateModal({
  page: present,
  onClose,
  onSave,
}: {
  page: FormPage
  onClose: () => void
  /** `seen`: as it was when this was opened. */
  onSave: (page: FormPage, seen: FormPage) => void
}) {
  const intl = useIntl()
  // State keeps the first value, so a later `page` prop, say after somebody else's edit, changes
  // neither `hasChanges` nor what is reported as seen.
  const [page] = useState(present)
  const [title, setTitle] = useKept('page title', page.title ?? '')
  const [url, setUrl] = useKept('page url', page.validationUrl ?? '')
  // Keeps the error out of sight while the address is still being typed, until the first attempt
  // to save.
  const [isTried, setTried] = useState(false)
  const isWrong = url !== '' && !isWebPage(url)
  const submit = () => {
    setTried(true)
    if (isWrong) return
    // Both are taken out and put back only if filled in, so clearing one removes its key instead
    // of storing an empty string. Everything else, such as the tag, is kept.
    const { validationUrl: _, title: __, ...others } = page
    // A title of "  Contact " is stored as "Contact", and one of spaces alone leaves no title. The
    // address was already trimmed while typing.
    onSave({ ...others, ...(title.trim() && { title: title.trim() }), ...(url && { validationUrl: url }) }, page)
    onClose()
  }
  return (
    <ModalFrame
      onClose={onClose}
      isPart
      hasChanges={title !== (page.title ?? '') || url !== (page.validationUrl ?? '')}
      width="xs"
      fullScreenBelow="never"
      titleFormattedMessageId="modals.formPageUpdate.modalTitle"
      onSubmit={submit}
      submitTextId="button.save"
      testId="form-page"
    >
      <TextField labelId="modals.formFieldAddOrUpdate.title" value={title} onChange={setTitle} autoFocus testId="form-page-title" />
      <TextField
        labelId="modals.formPageUpdate.validationUrl"
        type="url"
        placeholder="https://"
        value={url}
        onChange={(value) => setUrl(value.trim())}
        error={isWrong ? intl.formatMessage({ id: 'yupValidation.url' }) : null}
        showError={isTried}
      />
    </ModalFrame>
  )
}
