/*
 * Shows one answer sheet with its person, status, duration, sign-up answers and questions.
 * Everything is derived on each render from the group's exam definition and the sheet found by its
 * rid. Administrators can pass, fail or remove the sheet, and open the correction modal from a
 * question card; others only read, and see marks when the rules in hasMarks allow it. AnswerView,
 * which turns an answer into text or a file, is exported because the correction modal shows the
 * same answer with its file to open.
 */
import { type ReactNode, useMemo, useState } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { serviceNow } from '../../app/account/service-time'
import { ask, openModal } from '../../app/modals'
import { tell } from '../../app/notices'
import { isGroupAdmin } from '../../app/peers/group'
import { useGroup, useUser } from '../../app/peers/live'
import { groupPeer } from '../../app/peers/peer'
import { exactName } from '../../app/peers/people'
import { capital, localizeDigits, numberText } from '../../app/texts'
import { chosenOf } from '../../ui/elements/form/choices'
import { FormSubmissionView } from '../../ui/elements/form/FormSubmissionView'
import { GoneOption } from '../../ui/elements/form/GoneOption'
import { FormFileContent } from '../../ui/elements/form/media'
import { FormPlaceContext, useMessagesByRids } from '../../ui/elements/form/place'
import { Button } from '../../ui/kit/components/Button'
import { cx } from '../../ui/kit/components/cx'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { PeerAvatar } from '../../ui/kit/components/PeerAvatar'
import { EmojiText } from '../../ui/kit/text/EmojiText'
import { LongText } from '../../ui/kit/text/LongText'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { definitionOf, type ExamQuestion, ExamQuestionType } from './definition'
import { StatusIcon, UnderWay } from './ExamSubmissionsList'
import { AnswerPhoto } from './FilePicture'
import { answerTo, deadlineOf, isMarked, latenessOf, questionsFor, resultOf, round, scoreOf } from './scores'
import { deleteExamSubmission, type ExamAnswer, ExamAnswerState, updateExamSubmission, useExam } from './sheets'
import { momentText, statusId, takenText } from './texts'
import { Words } from './Words'

/** One answer sheet, question by question. Administrators correct it here. */
export default function ExamSubmissionModal({ gid, rid, isOpen, onClose }: DialogProps<'examSubmission'>) {
  const group = useGroup(gid)
  const sheet = useExam({ id: gid })?.sheets.find((one) => one.rid === rid)
  // The sheet may still be undefined here, because the hooks have to run before the early return
  // below.
  const user = useUser(sheet?.senderId)
  const definition = useMemo(() => definitionOf(group), [group])
  const peer = useMemo(() => groupPeer(gid), [gid])
  // This object is a context value. Keeping its identity spares the components that read it a
  // render whenever only local state changes.
  const place = useMemo(() => ({ peer, submissionId: rid }), [peer, rid])
  // Switches the sign-up section between the elements marked for the summary and the full form.
  const [isFormShown, setFormShown] = useState(false)
  const isAdmin = isGroupAdmin(group)
  // Covers both an exam that isn't loaded yet and a sheet that has been deleted: the modal then
  // shows nothing.
  if (!sheet) return null

  const { score, most } = resultOf(definition, sheet)
  // Marks are hidden while the person still answers: they would show which answers are right.
  const isAnswering = !isAdmin && sheet.status === ExamAnswerState.ANSWERING
  // Administrators see marks at all times. For others a corrected sheet shows them even if the
  // exam hides results; a sheet that is handed in but not corrected needs both a definition that
  // doesn't hide them and isMarked to agree.
  const hasMarks = isAdmin || sheet.status === ExamAnswerState.CORRECTED || (!isAnswering && !definition.hidesResult && isMarked(sheet))
  const name = user?.completeName ?? ''
  const elements = definition.signUp ?? []
  // Without a deadline this is infinity, so the minimum taken in grade is simply the current time.
  const deadline = deadlineOf(definition, sheet.startTime) ?? Number.POSITIVE_INFINITY
  // Passing and failing differ only in the flag; both set the sheet to corrected. An end time that
  // exists is kept. Without one, a sheet due at 10:00 and graded at 12:00 ends at 10:00, while one
  // graded at 9:30 ends at 9:30.
  const grade = async (adminPassed: boolean) => {
    // A result hands the sheet in. Answers may still be on their way, also when the time is over: somebody was without a network.
    if (sheet.status === ExamAnswerState.ANSWERING && !(await ask('modals.confirm.gradeUnfinished'))) return
    // The duration shows how long the person took, not when somebody looked at it.
    const changes = { status: ExamAnswerState.CORRECTED, adminPassed, endTime: sheet.endTime ?? Math.min(serviceNow(), deadline) }
    // Nobody waits for this promise, so a failure has to be caught here and told in a notice.
    updateExamSubmission(peer, rid, changes).catch((error) => {
      console.error('The result was not saved', error)
      tell('message.notSent')
    })
  }
  const remove = async () => {
    // The confirmation gets a count for its warning: 1 if the person is still answering, 0 if not.
    const effects = [['stillAnswering', sheet.status === ExamAnswerState.ANSWERING ? 1 : 0]] as const
    if (!(await ask('modals.confirm.deleteExamSubmission', { what: exactName(sheet.senderId), effects }))) return
    // The modal closes without waiting for the deletion. Nothing happens before the question is
    // confirmed.
    deleteExamSubmission(peer, rid)
    onClose()
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="sm"
      fullScreenBelow="sm"
      titleFormattedMessageId="modals.examSubmission.modalTitle"
      testId="exam-submission-modal"
      foot={
        isAdmin ? (
          <>
            <Button color="error" className="me-auto" onPress={remove} data-testid="exam-remove">
              <Words id="modals.examSubmission.removeSubmission" />
            </Button>
            <Button variant="tonal" color="error" onPress={() => void grade(false)} data-testid="exam-fail">
              <Words id="exam.buttons.failExam" />
            </Button>
            <Button variant="contained" onPress={() => void grade(true)} data-testid="exam-pass">
              <Words id="exam.buttons.passExam" />
            </Button>
          </>
        ) : null
      }
    >
      <FormPlaceContext value={place}>
        <div className="flex flex-col gap-4">
          <UnderWay sheet={sheet} />
          <div className="flex items-center gap-3">
            <PeerAvatar size="normal" src={user?.avatar} name={name} placeholder={user?.placeholder} />
            <div className="flex min-w-0 flex-1 flex-col">
              <bdi className="max-w-full self-start truncate font-medium text-base text-typo-primary">
                <EmojiText text={name} />
              </bdi>
              <div className="text-typo-secondary text-xs leading-5">{momentText(sheet.startTime)}</div>
            </div>
            <StatusIcon sheet={sheet} />
          </div>
          <dl className="grid grid-cols-[auto_1fr] gap-x-6 gap-y-1.5 rounded-2xl bg-background-backgroundLight px-4 py-3 text-sm">
            {hasMarks && (
              <Fact id="exam.results.totalGrade">
                {numberText(score)} <FormattedMessage id="outOf" /> {numberText(most)}
              </Fact>
            )}
            <Fact id="exam.common.examStatus">
              <Words id={statusId(sheet)} />
            </Fact>
            <Fact id="modals.examSubmissions.duration">
              <span className={cx(latenessOf(definition, sheet) > 0 && 'text-warning')}>{takenText(definition, sheet) || '-'}</span>
            </Fact>
          </dl>
          {sheet.info.length > 0 && (
            <section className="flex flex-col gap-3 rounded-2xl border border-dividerBorder px-4 py-3">
              <div className="flex items-center justify-between">
                <h3 className="font-medium text-sm text-typo-primary">
                  <Words id={isFormShown ? 'modals.examSubmission.visitSubmittedForm' : 'modals.examSubmissions.summaryOfSubmissions'} />
                </h3>
                <Button size="small" onPress={() => setFormShown(!isFormShown)}>
                  <Words id={isFormShown ? 'button.close' : 'button.showAll'} />
                </Button>
              </div>
              <FormSubmissionView
                elements={isFormShown ? elements : elements.filter(({ inSummary }) => inSummary)}
                answers={sheet.info}
                isAdmin={isAdmin}
              />
            </section>
          )}
          <ol className="flex flex-col gap-3">
            {questionsFor(definition.questions, sheet).map((question, index) => {
              // Undefined for a question without an answer. An administrator still gets a card for
              // it and can correct it from there.
              const answer = answerTo(sheet.answers, question)
              // What has not been reached yet is no news to be had here.
              if (isAnswering && !answer) return null
              // The number comes from the place in the full list. If the second of three questions
              // is left out above, the person reads 1 and 3, so the numbers match the exam.
              return (
                <li key={question.id}>
                  <QuestionCard
                    question={question}
                    number={index + 1}
                    answer={answer}
                    hasMarks={hasMarks}
                    onOpen={isAdmin ? () => openModal('examCorrection', { gid, rid, questionId: question.id }) : undefined}
                  />
                </li>
              )
            })}
          </ol>
        </div>
      </FormPlaceContext>
    </ModalFrame>
  )
}

/**
 * A fragment and not a wrapping element, so that term and value each become a cell of the
 * two-column grid around them.
 */
const Fact = ({ id, children }: { id: string; children: ReactNode }) => (
  <>
    <dt className="text-typo-secondary">
      <Words id={id} />
    </dt>
    <dd className="text-end font-medium text-typo-primary">{capital(children)}</dd>
  </>
)

/**
 * One question with its answer and, if allowed, its grade and the examiner's comment. The same
 * contents go into a button when the card can be opened and into a plain box when it can't.
 */
function QuestionCard({
  question,
  number,
  answer,
  hasMarks,
  onOpen,
}: {
  question: ExamQuestion
  number: number
  answer: ExamAnswer | undefined
  hasMarks: boolean
  /**
   * Given for administrators only; undefined makes the card a plain box.
   */
  onOpen: (() => void) | undefined
}) {
  const intl = useIntl()
  // Null means that there is no score yet and shows as a dash, while a score of 0 shows as a
  // number.
  const score = scoreOf(question, answer)
  // Built from spans with block classes in place of divs, because it may end up in a button, where
  // HTML allows only phrasing content.
  const inside = (
    <>
      <bdi className="block whitespace-pre-line font-medium text-sm text-typo-primary leading-6">
        {localizeDigits(number)}. <LongText text={question.title} />
      </bdi>
      <span className="my-1.5 block text-sm text-typo-primary leading-6">
        <AnswerView question={question} answer={answer} />
      </span>
      {hasMarks && (
        <span className="flex flex-wrap gap-x-4 text-typo-secondary text-xs leading-5">
          <span>
            {capital(intl.formatMessage({ id: 'exam.common.grade' }))}: {score === null ? '-' : numberText(round(score))}{' '}
            {intl.formatMessage({ id: 'outOf' })} {numberText(question.score)}
          </span>
          {answer?.admin_comment && (
            <span dir="auto" className="whitespace-pre-line">
              {capital(intl.formatMessage({ id: 'exam.common.adminComment' }))}: {answer.admin_comment}
            </span>
          )}
        </span>
      )}
    </>
  )
  const look = 'block w-full rounded-2xl border border-dividerBorder px-4 py-3 text-start'
  return onOpen ? (
    <button type="button" onClick={onOpen} className={`${look} hover:border-primary`} data-testid="exam-question-card">
      {inside}
    </button>
  ) : (
    <div className={look}>{inside}</div>
  )
}

/** What was answered, as it reads. */
export function AnswerView({ question, answer, hasLink }: { question: ExamQuestion; answer: ExamAnswer | undefined; hasLink?: boolean }) {
  // Asked for with an empty list when there is no file, since a hook can't be skipped for the
  // other question types.
  const files = useMessagesByRids(answer?.f_id ? [answer.f_id] : [])
  if (question.q_type === ExamQuestionType.MULTIPLE_CHOICE) {
    // Without a chosen option both defaults apply, and the answer reads as a dash. An option that
    // chosenOf reports as gone still shows its title, but marked as such.
    const { title = '', isGone = false } = answer?.c_id ? chosenOf(question, answer.c_id) : {}
    return isGone ? <GoneOption name={title} /> : <bdi>{title || '-'}</bdi>
  }
  // Only numeric answers have their digits localized; free text below stays as it was typed and
  // keeps its line breaks.
  if (question.q_type === ExamQuestionType.NUMERIC)
    return (
      <bdi>
        <LongText text={answer?.text || '-'}>{localizeDigits}</LongText>
      </bdi>
    )
  // Every type that is left except files is treated as text, so a new question type would land
  // here unless it gets a branch of its own.
  if (question.q_type !== ExamQuestionType.FILE)
    return (
      <bdi className="whitespace-pre-line [overflow-wrap:anywhere]">
        <LongText text={answer?.text || '-'} />
      </bdi>
    )
  // From here on it is a file question. No file id means that nothing was handed in, which differs
  // from a file whose message isn't at hand yet.
  if (!answer?.f_id) return <Words id="modals.examSubmission.noFile" />
  const content = files?.[0]?.content
  // The message with the file may not have arrived, or may carry no file; an ellipsis holds the
  // place.
  if (!content || !('fileReference' in content)) return '…'
  const { fileName, fileSizeText, fileUrl, fileExtension, fileReference } = content
  // The question card takes this way, as its contents can sit in a button, which mustn't hold
  // further controls. A file then reads like "notes.pdf (2 MB)".
  if (!hasLink) return <bdi>{`${fileName} (${fileSizeText})`}</bdi>
  const { fileId, accessHash } = fileReference
  return (
    <>
      <AnswerPhoto content={content} />
      <FormFileContent id={fileId} accessHash={accessHash} name={fileName} size={fileSizeText} url={fileUrl} extension={fileExtension} />
    </>
  )
}
