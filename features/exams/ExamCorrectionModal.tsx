/*
 * Lets an examiner give points and a comment for one answer on an exam sheet. The outer component
 * looks up group, sheet and question and mounts the form only while both sheet and question are
 * there. The form keeps the two fields as a draft, checks the points against what the question is
 * worth, and sends the whole answers array with this one entry replaced or added. A second array,
 * the state the correction started from, goes along with it.
 */
import { useState } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { useGroup } from '../../app/peers/live'
import { groupPeer } from '../../app/peers/peer'
import { numberText } from '../../app/texts'
import { MessageText } from '../../ui/conversation/text/MessageText'
import { FormPlaceContext } from '../../ui/elements/form/place'
import { useGone } from '../../ui/elements/use-gone'
import { useHandingOver } from '../../ui/elements/use-saving'
import { useDraft } from '../../ui/kit/components/fields/draft'
import { NumberField } from '../../ui/kit/components/fields/NumberField'
import { TextField } from '../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { definitionOf, type ExamQuestion, ExamQuestionType } from './definition'
import { AnswerView } from './ExamSubmissionModal'
import { answerTo, scoreOf } from './scores'
import { type Sheet, updateExamSubmission, useExam } from './sheets'

/** Points and a comment for one answer. */
export default function ExamCorrectionModal({ gid, rid, questionId, ...frame }: DialogProps<'examCorrection'>) {
  const group = useGroup(gid)
  const exam = useExam({ id: gid })
  const sheet = exam?.sheets.find((one) => one.rid === rid)
  const question = definitionOf(group).questions.find(({ id }) => id === questionId)
  // Somebody may delete the sheet or the question meanwhile.
  useGone(!!group && !!exam && !(sheet && question), frame, undefined, ({ comment }) => String(comment ?? ''))
  // The draft inside takes its first values from these props, so the form can't be mounted before
  // both exist.
  return sheet && question && <Correction gid={gid} sheet={sheet} question={question} {...frame} />
}

function Correction({
  gid,
  sheet,
  question,
  isOpen,
  onClose,
}: {
  gid: number
  sheet: Sheet
  question: ExamQuestion
  isOpen: boolean
  onClose: () => void
}) {
  const intl = useIntl()
  const answer = answerTo(sheet.answers, question)
  // The points of a multiple choice question can't be edited: its field is disabled, and the focus
  // goes to the comment instead.
  const isChoice = question.q_type === ExamQuestionType.MULTIPLE_CHOICE
  // An answer without a score starts with an empty field and not with 0, so the examiner sees that
  // no points were given yet.
  const { fields, set, changes, seen, hasChanges } = useDraft({
    score: String(scoreOf(question, answer) ?? ''),
    comment: answer?.admin_comment ?? '',
  })
  const [showError, setShowError] = useState(false)
  // An empty field turns into 0 here, which is why the check below looks at the text before it
  // compares numbers.
  const score = Number(fields.score)
  // For a question worth 2 points, an empty field asks for a number, 2.5 is refused as too high,
  // and 2 passes.
  const problem = isChoice
    ? null
    : fields.score === ''
      ? intl.formatMessage({ id: 'formValidation.notAValidNumber' })
      : score > question.score
        ? intl.formatMessage({ id: 'formValidation.numberShouldBeLessThanOrEqual' }, { value: numberText(question.score) })
        : null

  // save never closes the modal itself; closing is left to this hook, which is handed the promise
  // of the update.
  const handOver = useHandingOver(onClose)
  const save = () => {
    // Until the first attempt to save, only a score above the maximum shows its error; from here
    // on an empty field does too.
    setShowError(true)
    if (problem) return
    // Whoever adds a comment leaves the mark as it was given.
    const admin_score = changes.score === undefined ? (answer?.admin_score ?? score) : score
    // A question that was left out can be commented on as well.
    const corrected = { ...(answer ?? { q_id: question.id }), admin_score, admin_comment: fields.comment.trim() }
    // The entry is found by object identity, so answer has to be the very object that lies in
    // sheet.answers, not a copy. The other entries pass through untouched, and an answer that
    // didn't exist yet goes to the end.
    const answers = answer ? sheet.answers.map((one) => (one === answer ? corrected : one)) : [...sheet.answers, corrected]
    // Another examiner may have written a comment meanwhile: both stay.
    const before = sheet.answers.map((one) =>
      one === answer && seen.comment !== undefined ? { ...one, admin_comment: seen.comment } : one,
    )
    // The answers travel as one array, so the base is needed to tell what this examiner changed
    // from what was there already.
    handOver(updateExamSubmission(groupPeer(gid), sheet.rid, { answers }, before))
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      width="xs"
      fullScreenBelow="sm"
      titleFormattedMessageId="modals.examCorrection.modalTitle"
      onSubmit={save}
      submitTextId="button.save"
      testId="exam-correction-modal"
    >
      <dl className="mb-5 flex flex-col gap-1 text-sm leading-6">
        <dt className="text-typo-secondary text-xs">
          <FormattedMessage id="modals.examCorrection.question" />
        </dt>
        <dd className="mb-2 font-medium text-typo-primary">
          <MessageText text={question.title} className="w-fit max-w-full" />
        </dd>
        <dt className="text-typo-secondary text-xs">
          <FormattedMessage id="modals.examCorrection.answer" />
        </dt>
        <dd className="text-typo-primary">
          <FormPlaceContext value={{ peer: groupPeer(gid), submissionId: sheet.rid }}>
            <AnswerView question={question} answer={answer} hasLink />
          </FormPlaceContext>
        </dd>
      </dl>
      <NumberField
        labelId="modals.examCorrection.score"
        value={fields.score}
        onChange={(next) => set('score', next)}
        decimals={2}
        error={problem}
        showError={showError || score > question.score}
        disabled={isChoice}
        autoFocus={!isChoice}
        unit={`${intl.formatMessage({ id: 'outOf' })} ${numberText(question.score)}`}
        testId="exam-score"
      />
      <TextField
        labelId="modals.examCorrection.comment"
        value={fields.comment}
        onChange={(next) => set('comment', next)}
        lines={2}
        autoFocus={isChoice}
        testId="exam-comment"
      />
    </ModalFrame>
  )
}
