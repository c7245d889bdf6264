/*
 * Shows one question at a time with the field that fits its type. The attempt holds the answers
 * and the id of the question turned to; TakePage reads both through useAttempt, works out the
 * place in the list and gives the matching answer to AnswerField, whose handlers write back with
 * answer, attach or detach. Submitting turns to the next question, and on the last one asks for
 * confirmation before the attempt is handed in.
 */
import { useId, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../api'
import { asSeen } from '../../app/chat/picture'
import type { Attempt } from '../../app/features/attempt'
import { showOwnFile } from '../../app/messages/own-files'
import { ask } from '../../app/modals'
import { localizeDigits } from '../../app/texts'
import { MessageText } from '../../ui/conversation/text/MessageText'
import { AttemptProblem, useAttempt, useGoneQuestions } from '../../ui/elements/attempt'
import { useMessagesByRids } from '../../ui/elements/form/place'
import { Button } from '../../ui/kit/components/Button'
import { CodeField } from '../../ui/kit/components/fields/CodeField'
import { RadioField } from '../../ui/kit/components/fields/choices'
import { FileField } from '../../ui/kit/components/fields/FileField'
import { useReadingAround } from '../../ui/kit/components/fields/reading'
import { TextField } from '../../ui/kit/components/fields/TextField'
import { IconButton } from '../../ui/kit/components/IconButton'
import { Spinner } from '../../ui/kit/components/Spinner'
import { CheckIcon, CloseIcon, DocumentIcon } from '../../ui/kit/icons'
import { useKitTexts } from '../../ui/kit/texts'
import { type ExamQuestion, ExamQuestionType } from './definition'
import { AnswerPhoto, FilePicture } from './FilePicture'
import { Countdown, Page } from './run-pages'
import { answerTo, questionBefore } from './scores'
import type { ExamAnswer } from './sheets'
import { Words } from './Words'

/** The questions, one at a time. */
export function TakePage({
  attempt,
  questions,
  hasClock,
  isMember,
}: {
  attempt: Attempt
  questions: readonly ExamQuestion[]
  hasClock: boolean
  isMember: boolean
}) {
  const { answers, at: turnedTo, deadline, isBusy, failure } = useAttempt(attempt)
  // Whoever comes back goes on where nothing is answered yet.
  const [first] = useState(() => questions.find((question) => !answerTo(answers, question))?.id ?? questions.at(-1)!.id)
  // The starting question is fixed on mount, so answering it doesn't move the page; once somebody
  // turns, the attempt's own place counts. The result is -1 when that question has been removed.
  const found = questions.findIndex(({ id }) => id === (turnedTo ?? first))
  // Examiners may still change the questions; whoever answers one stays at it, or where it was.
  const last = useRef(0)
  // With the second of four questions removed, the place stays 1 and shows the one that followed.
  // With the fourth removed, min(3, 2) gives 2, the new last one.
  const at = found < 0 ? Math.min(last.current, questions.length - 1) : found
  // Kept in a ref while rendering, so that the next render knows the place even if the id is gone
  // by then.
  last.current = at
  useGoneQuestions(questions, answers)
  const titleId = useId()
  // This needs at least one question: an empty list has no place to show.
  const question = questions[at]!
  const isLast = at === questions.length - 1
  // The attempt is given an id and not an index, so the page stays with its question when others
  // are added or removed before it.
  const turn = (to: number) => attempt.turn(questions[to]!.id)
  const handIn = async () => {
    // The button is disabled for non-members as well, but the form's submit handler doesn't check
    // membership itself.
    if (!isMember) return
    // Declining leaves the attempt as it is, with its answers and its place.
    if (await ask(questionBefore(questions, answers))) await attempt.handIn()
  }
  // One submit button serves both steps: it turns the page until the last question and hands in
  // there. While the attempt is busy, a submit does nothing.
  return (
    <>
      {hasClock && deadline !== null && <Countdown until={deadline} />}
      <Page
        name="examTakePage"
        testId="exam-take-page"
        onSubmit={() => !isBusy && (isLast ? void handIn() : turn(at + 1))}
        foot={
          <>
            {questions.length > 1 && (
              <>
                <Button disabled={at === 0 || isBusy} onPress={() => turn(at - 1)}>
                  <Words id="button.previous" />
                </Button>
                <span className="text-sm text-typo-secondary tabular-nums" data-testid="exam-place">
                  {localizeDigits(at + 1)} / {localizeDigits(questions.length)}
                </span>
              </>
            )}
            <Button
              variant="contained"
              isBusy={isBusy}
              disabled={isLast && !isMember}
              type="submit"
              className="min-w-24"
              data-testid="form-submitButton"
            >
              <Words id={isLast ? 'button.send' : 'button.next'} />
            </Button>
          </>
        }
      >
        <h2 id={titleId} className="font-medium text-lg text-typo-primary leading-8">
          <MessageText text={question.title} />
        </h2>
        <FilePicture rid={question.f_id} alt="exam-question-image" />
        {/* Whoever listens hears the question when the keyboard comes to its answer. */}
        <div role="group" aria-labelledby={titleId}>
          <AnswerField
            key={question.id}
            question={question}
            answer={answerTo(answers, question)}
            attempt={attempt}
            hasFailed={failure?.questionId === question.id}
          />
        </div>
        <AttemptProblem isMember={isMember} failure={failure} />
      </Page>
    </>
  )
}

/**
 * Its parent keys it by question id, so each question gets a fresh field with its own focus, and
 * nothing typed is carried over to the next.
 */
function AnswerField({
  question: { id, q_type, choices },
  answer,
  attempt,
  hasFailed,
}: {
  question: ExamQuestion
  answer: ExamAnswer | undefined
  attempt: Attempt
  /** Its file was refused. */
  hasFailed: boolean
}) {
  const intl = useIntl()
  const { take } = useReadingAround()
  const shared = { labelId: 'exam.answer.labelText', testId: 'exam-answer' }
  switch (q_type) {
    case ExamQuestionType.MULTIPLE_CHOICE:
      // A cleared choice comes as null and is not written, so the earlier answer stays.
      return (
        <RadioField
          {...shared}
          autoFocus
          value={answer?.c_id ?? null}
          onChange={(c_id) => c_id !== null && attempt.answer({ q_id: id, c_id })}
          options={choices.map((choice) => ({ id: choice.id, label: choice.title }))}
        />
      )
    case ExamQuestionType.NUMERIC:
      return (
        <CodeField
          {...shared}
          autoFocus
          value={answer?.text ?? ''}
          onChange={(text) => attempt.answer({ q_id: id, text })}
          // The answer keeps digits alone: "3.5" would be 35.
          hint={intl.formatMessage({ id: 'formValidation.wholeNumber' })}
        />
      )
    case ExamQuestionType.FILE:
      // The field's own value stays null because the attached file is shown by SentFile above it.
      // The field is thus free to take another file.
      return (
        <>
          {answer?.f_id && <SentFile rid={answer.f_id} onRemove={() => attempt.detach(id)} />}
          <FileField
            {...shared}
            value={null}
            hasFailed={hasFailed}
            onChange={(file) => {
              // A page that goes before the file is copied would leave an answer without it, and an exam that is handed in one with the last.
              const attach = async (file: File) => {
                // Mostly a photo of somebody's handwriting, taken at home.
                const shown = await asSeen(file)
                // Attaching comes last: if turning or preparing the picture fails, the answer
                // keeps what it had.
                await Api.prepareFile(shown, false)
                // The same file object is prepared, shown and attached, so the preview matches
                // what is sent.
                showOwnFile(shown, shown.name)
                attempt.attach(id, shown)
              }
              // Without a file nothing happens here; taking one away goes through detach.
              if (file) take(attach(file))
            }}
            hint={intl.formatMessage({ id: answer?.f_id ? 'form.onlyOneFile' : 'uploadFile' })}
          />
        </>
      )
    // Descriptive questions end up here, and so does a type this switch doesn't know, which can
    // then still be answered in words.
    default:
      return (
        <TextField {...shared} autoFocus lines={4} value={answer?.text ?? ''} onChange={(text) => attempt.answer({ q_id: id, text })} />
      )
  }
}

/** The file of an answer, which may still be on its way. */
function SentFile({ rid, onRemove }: { rid: string; onRemove: () => void }) {
  const intl = useIntl()
  const text = useKitTexts()
  // The message may not be there yet. Then content and state are undefined, the name is "…" and no
  // icon appears; the check mark needs content and a state that is neither pending nor error.
  const message = useMessagesByRids([rid])?.[0]
  const { content, state } = message ?? {}
  const name = content && 'fileName' in content ? content.fileName : '…'
  return (
    <div className="mb-4 flex flex-col gap-2">
      <div className="flex h-11 items-center gap-3 rounded-lg border border-dividerBorder ps-3 pe-1 text-sm text-typo-primary">
        <DocumentIcon color="primary" className="w-5.5" />
        <bdi className="min-w-0 flex-1 truncate">{name}</bdi>
        {state === 'pending' ? (
          <Spinner className="size-5" label={intl.formatMessage({ id: 'modals.examSubmissions.pending' })} />
        ) : state === 'error' ? (
          <span className="text-error text-xs">{intl.formatMessage({ id: 'message.notSent' })}</span>
        ) : (
          content && <CheckIcon color="success" />
        )}
        <IconButton size="small" aria-label={`${text('remove')} ${name}`} tooltip={false} onPress={onRemove} data-testid="exam-file-remove">
          <CloseIcon fontSize="small" />
        </IconButton>
      </div>
      <AnswerPhoto content={content} />
    </div>
  )
}
