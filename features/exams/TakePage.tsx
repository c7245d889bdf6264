import { useEffect, useId, useState } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { useServiceNow } from '../../app/account/service-time'
import { localizeDigits } from '../../app/texts'
import { MessageText } from '../../ui/conversation/text/MessageText'
import { useMessagesByRids } from '../../ui/elements/form/place'
import { Button } from '../../ui/kit/components/Button'
import { cx } from '../../ui/kit/components/cx'
import { CodeField } from '../../ui/kit/components/fields/CodeField'
import { RadioField } from '../../ui/kit/components/fields/choices'
import { FileField } from '../../ui/kit/components/fields/FileField'
import { TextField } from '../../ui/kit/components/fields/TextField'
import { useSecondPress } from '../../ui/kit/hooks/second-press'
import { CheckIcon, DocumentIcon } from '../../ui/kit/icons'
import { type ExamQuestion, ExamQuestionType } from './definition'
import { FilePicture } from './FilePicture'
import { Page } from './run-pages'
import { answerTo } from './scores'
import type { ExamAnswer } from './sheets'
import { clockText } from './texts'
import { Words } from './Words'

export interface Failure {
  /** Whose file was not sent. */
  questionId?: string
}

export interface TakePageProps {
  questions: readonly ExamQuestion[]
  answers: readonly ExamAnswer[]
  files: Readonly<Record<string, File | null>>
  onAnswer: (answer: ExamAnswer) => void
  onFile: (questionId: string, file: File | null) => void
  /** Keeps what was answered so far. */
  onTurn: () => void
  onSend: () => void
  isBusy: boolean
  failure: Failure | null
  /** When the time is up; null shows no clock. */
  deadline: number | null
}

/** The questions, one at a time. */
export function TakePage({ questions, answers, files, onAnswer, onFile, onTurn, onSend, isBusy, failure, deadline }: TakePageProps) {
  const [place, setPlace] = useState({ id: questions[0]!.id, at: 0 })
  // Examiners may still change the questions; whoever answers one stays at it.
  const found = questions.findIndex(({ id }) => id === place.id)
  const at = found < 0 ? Math.min(place.at, questions.length - 1) : found
  const titleId = useId()
  const question = questions[at]!
  const isLast = at === questions.length - 1
  const isSecondPress = useSecondPress()
  const turn = (to: number) => {
    setPlace({ id: questions[to]!.id, at: to })
    onTurn()
  }
  useEffect(() => {
    if (failure?.questionId) setPlace({ id: failure.questionId, at: 0 })
  }, [failure])
  return (
    <>
      {deadline !== null && <Countdown until={deadline} />}
      <Page
        testId="exam-take-page"
        onSubmit={() => !isBusy && !isSecondPress() && (isLast ? onSend() : turn(at + 1))}
        foot={
          <>
            {questions.length > 1 && (
              <>
                <Button disabled={at === 0 || isBusy} onPress={() => turn(at - 1)} className="first-letter:uppercase">
                  <Words id="button.previous" />
                </Button>
                <span className="text-sm text-typo-secondary tabular-nums" data-testid="exam-place">
                  {localizeDigits(at + 1)} / {localizeDigits(questions.length)}
                </span>
              </>
            )}
            <Button variant="contained" isBusy={isBusy} type="submit" className="min-w-24" data-testid="form-submitButton">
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
            onAnswer={onAnswer}
            file={files[question.id] ?? null}
            onFile={(file) => onFile(question.id, file)}
          />
        </div>
        {failure && (
          <p role="alert" className="text-error text-sm">
            <FormattedMessage id="common.simpleError" />
          </p>
        )}
      </Page>
    </>
  )
}

function AnswerField({
  question: { id, q_type, choices },
  answer,
  onAnswer,
  file,
  onFile,
}: {
  question: ExamQuestion
  answer: ExamAnswer | undefined
  onAnswer: (answer: ExamAnswer) => void
  file: File | null
  onFile: (file: File | null) => void
}) {
  const intl = useIntl()
  const sent = useMessagesByRids(answer?.f_id ? [answer.f_id] : [])?.[0]?.content
  const shared = { labelId: 'exam.answer.labelText', testId: 'exam-answer' }
  switch (q_type) {
    case ExamQuestionType.MULTIPLE_CHOICE:
      return (
        <RadioField
          {...shared}
          autoFocus
          value={answer?.c_id ?? null}
          onChange={(c_id) => c_id !== null && onAnswer({ q_id: id, c_id })}
          options={choices.map((choice) => ({ id: choice.id, label: choice.title }))}
        />
      )
    case ExamQuestionType.NUMERIC:
      return (
        <CodeField
          {...shared}
          autoFocus
          value={answer?.text ?? ''}
          onChange={(text) => onAnswer({ q_id: id, text })}
          // The answer keeps digits alone: "3.5" would be 35.
          hint={intl.formatMessage({ id: 'formValidation.wholeNumber' })}
        />
      )
    case ExamQuestionType.FILE:
      return (
        <>
          {!file && sent && 'fileName' in sent && (
            <p className="mb-4 flex h-11 items-center gap-3 rounded-lg border border-dividerBorder px-3 text-sm text-typo-primary">
              <DocumentIcon color="primary" className="w-5.5" />
              <bdi className="min-w-0 flex-1 truncate">{sent.fileName}</bdi>
              <CheckIcon color="success" />
            </p>
          )}
          <FileField
            {...shared}
            value={file}
            onChange={onFile}
            hint={file || answer?.f_id ? undefined : intl.formatMessage({ id: 'uploadFile' })}
          />
        </>
      )
    default:
      return <TextField {...shared} autoFocus lines={4} value={answer?.text ?? ''} onChange={(text) => onAnswer({ q_id: id, text })} />
  }
}

function Countdown({ until }: { until: number }) {
  const left = until - useServiceNow()
  const seconds = Math.floor(left / 1000)
  return (
    <div
      role="timer"
      data-testid="exam-countdown"
      className={cx(
        'flex h-10 shrink-0 items-center justify-center gap-2 text-sm transition-colors duration-500',
        seconds > 60
          ? 'bg-[color-mix(in_oklab,var(--color-primary)_10%,transparent)] text-typo-primary'
          : seconds > 0
            ? 'bg-[#f6c34a] text-[#3a2a00]'
            : 'bg-[#b3261e] text-white',
      )}
    >
      <span className="inline-block first-letter:uppercase">
        <FormattedMessage id="exam.countdown.remainingTime" />
      </span>
      <span className="font-medium tabular-nums" dir="ltr">
        {clockText(left)}
      </span>
    </div>
  )
}
