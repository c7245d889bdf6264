import { FormattedMessage } from 'react-intl'
import { deletionOf } from '../../../app/features/attempts'
import { withRow } from '../../../ui/elements/use-changes'
import { useKept } from '../../../ui/kit/components/fields/draft'
import type { ExamQuestion } from '../definition'
import { useExam } from '../sheets'
import { ExamQuestionAddOrUpdateModal } from './ExamQuestionAddOrUpdateModal'
import type { TabProps } from './ExamSettingsModal'
import { Rows } from './Rows'

export function QuestionsTab({ fields: { questions }, set, gid, isNew }: TabProps & { gid: number; isNew: boolean }) {
  const sheets = useExam({ id: gid })?.sheets ?? []
  const deletion = (id: string) =>
    deletionOf(
      id,
      sheets.map(({ answers }) => answers),
    )
  /** The id of the question being changed, or a new one. */
  const [edited, setEdited] = useKept<string | 'new' | null>('edited', isNew ? 'new' : null)
  const remove = (id: string) =>
    set(
      'questions',
      questions.filter((question) => question.id !== id),
    )
  const save = (question: ExamQuestion, seen?: ExamQuestion) => set('questions', ...withRow(questions, 'id', question, seen))
  return (
    <>
      <Rows
        rows={questions.map(({ id, title, q_type }) => ({ id, title, kind: <FormattedMessage id={`exam.questionTypes.${q_type}`} /> }))}
        deletionOf={deletion}
        onEdit={setEdited}
        onDelete={remove}
        onAdd={() => setEdited('new')}
        addTestId="addIconButton"
      />
      {edited !== null && (
        <ExamQuestionAddOrUpdateModal
          question={questions.find(({ id }) => id === edited)}
          taken={questions.map(({ id }) => id)}
          onSave={save}
          onDelete={remove}
          deletionOf={deletion}
          onClose={() => setEdited(null)}
        />
      )}
    </>
  )
}
