/*
 * Lists the exam's questions and opens a dialog to add or change one. `edited` steers the dialog:
 * null closes it, an id opens that question, and 'new' matches no id, so the dialog gets no
 * question. List and dialog share `remove`, and changes go to the caller's draft through `set`.
 */
import { FormattedMessage } from 'react-intl'
import { deletionOf } from '../../../app/features/attempts'
import { useUpToDate } from '../../../app/history/up-to-date'
import { ask } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { withRow } from '../../../ui/elements/use-changes'
import { useKept } from '../../../ui/kit/components/fields/draft'
import type { ExamQuestion } from '../definition'
import { useExam } from '../sheets'
import { ExamQuestionAddOrUpdateModal } from './ExamQuestionAddOrUpdateModal'
import type { TabProps } from './ExamSettingsModal'
import { Rows } from './Rows'

export function QuestionsTab({ fields: { questions }, saved, set, gid, isNew }: TabProps & { gid: number; isNew: boolean }) {
  // Empty until the exam was read. The question asked before a deletion is built from these
  // answers, which is why deleting is disabled while the group is loading.
  const answers = useExam({ id: gid })?.sheets.map((sheet) => sheet.answers) ?? []
  const isLoading = useUpToDate(groupPeer(gid)) === 'loading'
  /** The id of the question being changed, or a new one. */
  const [edited, setEdited] = useKept<string | 'new' | null>('edited', isNew ? 'new' : null)
  const remove = async (id: string) => {
    const isMeant = await ask(deletionOf(id, answers), { what: questions.find((question) => question.id === id)?.title })
    if (isMeant)
      set(
        'questions',
        questions.filter((question) => question.id !== id),
      )
    // Tells the dialog whether the question was deleted. The list ignores it.
    return isMeant
  }
  // withRow returns the remaining arguments of `set` as a list, hence the spread. Rows are matched
  // by their id.
  const save = (question: ExamQuestion, seen?: ExamQuestion) => set('questions', ...withRow(questions, 'id', question, seen))
  return (
    <>
      <Rows
        rows={questions.map(({ id, title, q_type }) => ({ id, title, kind: <FormattedMessage id={`exam.questionTypes.${q_type}`} /> }))}
        onEdit={setEdited}
        onDelete={isLoading ? undefined : remove}
        onAdd={() => setEdited('new')}
        addTestId="addIconButton"
      />
      {edited !== null && (
        <ExamQuestionAddOrUpdateModal
          question={questions.find(({ id }) => id === edited)}
          isSaved={saved.questions.some(({ id }) => id === edited)}
          taken={questions.map(({ id }) => id)}
          onSave={save}
          onDelete={isLoading ? undefined : remove}
          onClose={() => setEdited(null)}
        />
      )}
    </>
  )
}
