/*
 * Edits one page of a survey, its picture and its description, and holds no state of its own. Each
 * change hands a complete new page to onChange. A stored picture is shown with a button to remove
 * it, and otherwise there is a field to pick one.
 */
import { useIntl } from 'react-intl'
import { Button } from '../../../ui/kit/components/Button'
import { PictureField } from '../../../ui/kit/components/fields/FileField'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { useKitTexts } from '../../../ui/kit/texts'
import { PagePicture } from '../run/PageView'
import type { PageDraft } from './SurveySettingsModal'

export function PageEditor({ page, onChange }: { page: PageDraft; onChange: (page: PageDraft) => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const kit = useKitTexts()
  // Split off so that handlers put back just what holds something: a cleared description leaves no
  // key. Picking or removing a picture drops f_id, as the old one no longer counts.
  const { f_id, file, desc, ...others } = page
  return (
    <>
      {f_id && !file ? (
        <div className="mb-5 flex flex-col items-center gap-2">
          <PagePicture rid={f_id} />
          <Button color="error" onPress={() => onChange({ ...others, ...(desc && { desc }) })}>
            {kit('remove')}
          </Button>
        </div>
      ) : (
        <PictureField
          label={text('survey.attachment')}
          isRound={false}
          value={file ?? null}
          onChange={(next) => onChange({ ...others, ...(desc && { desc }), ...(next && { file: next }) })}
        />
      )}
      <TextField
        label={text('survey.description')}
        lines={5}
        value={desc ?? ''}
        onChange={(value) => onChange({ ...others, ...(f_id && { f_id }), ...(file && { file }), ...(value && { desc: value }) })}
        testId="survey-page-desc"
      />
    </>
  )
}
