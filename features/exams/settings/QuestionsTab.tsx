import { useState } from 'react'
import { FormattedMessage } from 'react-intl'
import type { ExamQuestion } from '../definition'
import { ExamQuestionAddOrUpdateModal } from './ExamQuestionAddOrUpdateModal'
import type { TabProps } from './ExamSettingsModal'
import { Rows } from './Rows'

export function QuestionsTab({ fields: { questions }, set }: TabProps) {
  /** The id of the question being changed, or a new one. */
  const [edited, setEdited] = useState<string | 'new' | null>(null)
  const remove = (id: string) =>
    set(
      'questions',
      questions.filter((question) => question.id !== id),
    )
  const save = (question: ExamQuestion) =>
    set(
      'questions',
      questions.some(({ id }) => id === question.id)
        ? questions.map((one) => (one.id === question.id ? question : one))
        : [...questions, question],
    )
  return (
    <>
      <Rows
        rows={questions.map(({ id, title, q_type }) => ({ id, title, kind: <FormattedMessage id={`exam.questionTypes.${q_type}`} /> }))}
        deleteTextId="modals.confirm.deleteQuestion"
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
          onClose={() => setEdited(null)}
        />
      )}
    </>
  )
}
