/*
 * Edits the text and picture of one exam page, chosen by `name`. Text goes into `fields` at once,
 * whereas a new picture stays a File with the caller and is shown in place of the stored one,
 * which is looked up by the page's f_id.
 */
import { useIntl } from 'react-intl'
import { useMessagesByRids } from '../../../ui/elements/form/place'
import { PictureField } from '../../../ui/kit/components/fields/FileField'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import type { TabProps } from './ExamSettingsModal'

/** Text and picture of the start or the finish page. */
export function PageTab({
  fields,
  set,
  name,
  picture,
  setPicture,
}: TabProps & { name: 'start' | 'finish'; picture: File | undefined; setPicture: (picture: File | undefined) => void }) {
  const intl = useIntl()
  const page = fields[name]
  // Hooks must run at each render, so a page without a picture asks for an empty list.
  const stored = useMessagesByRids(page.f_id ? [page.f_id] : [])?.[0]?.content
  const url = stored && 'fileUrl' in stored ? stored.fileUrl : ''
  return (
    <>
      <PictureField
        label={intl.formatMessage({ id: 'exam.input.uploadImage' })}
        value={picture ?? (url || null)}
        onChange={(file) => {
          setPicture(file ?? undefined)
          // Taking away a picture that was only just chosen brings the stored one back.
          const { f_id: _, ...others } = page
          // `picture` is still this render's value, despite the call of setPicture above. So the
          // first removal discards the chosen file, and a second one drops f_id.
          if (!file && !picture) set(name, others)
        }}
        isRound={false}
        testId="file-input-button"
      />
      <TextField
        labelId="exam.settings.examStartAndEndPage.description"
        value={page.desc}
        onChange={(desc) => set(name, { ...page, desc })}
        lines={5}
        autoFocus
        testId={`exam-${name}-page-update-input`}
      />
    </>
  )
}
