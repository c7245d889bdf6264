/*
 * Draws the field that fits a question's type and turns a change into an `Answer` with the one
 * property of that type. It holds no answer itself: the value comes in as `answer`, and changes
 * leave through `onAnswer`.
 */
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { RadioField, StarsField } from '../../../ui/kit/components/fields/choices'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { type Question, QuestionType as T } from '../definition'
import type { Answer } from '../sheets'

/** One question to answer. */
export function QuestionView({
  question,
  answer,
  onAnswer,
  problem,
}: {
  question: Question
  answer: Answer | undefined
  onAnswer: (answer: Answer) => void
  /** Why one can't go on. */
  problem: string | null
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const shared = { label: question.title, required: question.isRequired, error: problem, showError: problem !== null, autoFocus: true }
  switch (question.q_type) {
    case T.POINT:
      // Stars travel as text with one decimal: 4 is handed on as "4.0" and read back as 4. Stars
      // taken back become "0.0", which is read as null.
      return (
        <StarsField
          {...shared}
          value={Math.floor(Number(answer?.rate ?? 0)) || null}
          onChange={(stars) => onAnswer({ rate: (stars ?? 0).toFixed(1) })}
        />
      )
    case T.MULTIPLE_CHOICE: {
      const options = question.choices.map(({ id, title }) => ({ id, label: title }))
      return (
        <RadioField
          {...shared}
          options={options}
          value={answer?.c_id ?? null}
          onChange={(id) => id !== null && onAnswer({ c_id: id })}
          testId="survey-choice"
        />
      )
    }
    case T.YES_NO: {
      // `resultOf` counts by these ids, so they must stay "true" and "false" whatever the labels
      // say.
      const options = [
        { id: 'true', label: capital(intl.formatMessage({ id: 'form.yesNoTypes.yes' })) },
        { id: 'false', label: capital(intl.formatMessage({ id: 'form.yesNoTypes.no' })) },
      ]
      return (
        <RadioField
          {...shared}
          options={options}
          value={answer?.is_yes ?? null}
          onChange={(id) => id !== null && onAnswer({ is_yes: id })}
          testId="survey-yesNo"
        />
      )
    }
    // Explanations come here, and so does a stored type number that has no case above.
    default:
      return (
        <TextField
          {...shared}
          lines={5}
          placeholder={capital(text('survey.answer'))}
          value={answer?.text ?? ''}
          onChange={(typed) => onAnswer({ text: typed })}
          testId="survey-text"
        />
      )
  }
}
