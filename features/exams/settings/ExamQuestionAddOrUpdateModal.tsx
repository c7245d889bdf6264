/*
 * Edits one question in a draft of plain form fields and hands the finished question to `onSave`,
 * storing nothing itself. `fieldsOf` turns a question into fields, `columnsOf` turns fields back,
 * and the draft between them tracks what was changed and what stood there before. On saving, only
 * the changed fields are laid over the question as it is now, while a new question is made from
 * all fields. The modal closes right after handing the question on.
 */
import { useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { capital, localizeDigits } from '../../../app/texts'
import { type Choice, withChoices, withTitles } from '../../../ui/elements/form/choices'
import { generateElementTag } from '../../../ui/elements/form/element'
import { Button } from '../../../ui/kit/components/Button'
import { cx } from '../../../ui/kit/components/cx'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { NumberField, problemOfNumber } from '../../../ui/kit/components/fields/NumberField'
import { pastedLines } from '../../../ui/kit/components/fields/pasted-lines'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { AddIcon, CheckIcon, MinusIcon } from '../../../ui/kit/icons'
import { type ExamQuestion, ExamQuestionType, QUESTION_TYPES } from '../definition'
import { Words } from '../Words'

/**
 * Shared by the score field and the check that disables the done button, so both go by the same
 * two decimals.
 */
const MARK = { decimals: 2 } as const

/**
 * The form's own shape of a question. The score stays text while it is typed, and `correct` holds
 * one choice id or null where the question holds a list.
 */
interface Fields {
  type: number
  title: string
  score: string
  choices: readonly Choice[]
  correct: string | null
  /** A choice that was typed, and not added yet. */
  added: string
}

/**
 * The draft of a new question, and the base of `fieldsOf`, which takes the empty `added` from it.
 */
const EMPTY: Fields = { type: ExamQuestionType.MULTIPLE_CHOICE, title: '', score: '1', choices: [], correct: null, added: '' }

/**
 * Only the first correct id is shown: a list of "a" and "b" gives "a", an empty list gives null.
 */
const fieldsOf = ({ q_type: type, title, score, choices, correct_ids }: ExamQuestion): Fields => ({
  ...EMPTY,
  ...{ type, title, score: String(score), choices, correct: correct_ids[0] ?? null },
})

/** These fields as a question holds them. */
const columnsOf = ({ type, title, score, choices, correct }: Partial<Fields>): Partial<ExamQuestion> => ({
  ...(type !== undefined && { q_type: type }),
  ...(title !== undefined && { title: title.trim() }),
  ...(score !== undefined && { score: Number(score) || 0 }),
  ...(choices && { choices }),
  ...(correct !== undefined && { correct_ids: correct === null ? [] : [correct] }),
})

/** One question of an exam. It hands the question on; the settings store it. */
export function ExamQuestionAddOrUpdateModal({
  question: present,
  isSaved,
  taken,
  onSave,
  onDelete,
  onClose,
}: {
  /**
   * Undefined means that a question is being added, unless there was one when the modal opened.
   */
  question: ExamQuestion | undefined
  /**
   * Locks the type of the question.
   */
  isSaved: boolean
  /**
   * Handed to `generateElementTag` when a new question gets its id.
   */
  taken: readonly string[]
  /** `seen`: what stood there when it was changed. */
  onSave: (question: ExamQuestion, seen?: ExamQuestion) => void
  /** Asks first, and tells whether it was deleted. Left out while nobody knows what goes with it. */
  onDelete: ((id: string) => Promise<boolean>) | undefined
  onClose: () => void
}) {
  const intl = useIntl()
  // Holds the question from the first render for as long as the modal is mounted, since later
  // values of `present` don't change this state.
  const [opened] = useState(present)
  // Somebody else may have deleted it meanwhile.
  const question = present ?? opened
  // Recomputed only when the question is another object, so that typing doesn't hand the draft new
  // stored fields at each render.
  const stored = useMemo(() => (question ? fieldsOf(question) : EMPTY), [question])
  // `changes` and `seen` hold part of the fields. `columnsOf` leaves out what is undefined in
  // them, so an untouched field never overwrites the question.
  const { fields, set, changes, seen, hasChanges } = useDraft(stored)
  const { type, title, score, choices, correct, added } = fields
  const isChoice = type === ExamQuestionType.MULTIPLE_CHOICE

  const newChoice = useRef<HTMLInputElement & HTMLTextAreaElement>(null)
  // The index `choices.length` lies behind the last choice, so the titles go to the end. By
  // default the title is the trimmed text of the field, and blank text gives an empty list rather
  // than a choice without a title.
  const withAdded = (titles = [added.trim()].filter(Boolean)) => withTitles(choices, choices.length, titles)
  // Enter and the plus button call this without titles and so take the typed text; a paste of
  // several lines hands its lines in instead.
  const add = (titles?: string[]) => {
    set('choices', withAdded(titles))
    set('added', '')
  }
  // Text still standing in the field for a new choice counts as a choice: with "A" and "B" in the
  // list and "C" typed, three choices are saved without pressing plus.
  const save = () => {
    const done = { ...changes, ...(added.trim() && { choices: withAdded() }) }
    if (question) {
      // The question as it stood when the fields were changed. `withChoices` needs this state, not
      // the newest one, to relate the edited choices to those they came from.
      const saw = { ...question, ...columnsOf(seen) }
      // The order of the spreads matters. The current question comes first, so fields that others
      // changed meanwhile survive; the changed columns follow, and the result of `withChoices`
      // comes last to replace the plain list from `columnsOf`.
      onSave({ ...question, ...columnsOf(done), ...(done.choices && withChoices(saw, done.choices)) }, saw)
    } else {
      // The sort key is the device's time for now. The exam settings give added questions a key by
      // the service's time when the exam is saved.
      const made = { id: generateElementTag(taken, 'q'), sort_key: Date.now() }
      // Here all fields are needed, not just the changed ones: an untouched score of "1" must
      // reach the question as 1. `done` comes last because it may hold the choice that was typed
      // but not added.
      onSave({ ...made, ...columnsOf({ ...fields, ...done }) } as ExamQuestion)
    }
    onClose()
  }
  return (
    <ModalFrame
      onClose={onClose}
      hasChanges={hasChanges}
      isPart
      width="xs"
      fullScreenBelow="sm"
      titleFormattedMessageId={`modals.examQuestionAddOrUpdateModal.modalTitle${question ? 'Edit' : 'Add'}`}
      testId="exam-question-modal"
      foot={
        <>
          {question && (
            <Button
              color="error"
              className="me-auto"
              disabled={!onDelete}
              onPress={async () => (await onDelete?.(question.id)) && onClose()}
            >
              <Words id="button.delete" />
            </Button>
          )}
          <Button
            variant="contained"
            disabled={(isChoice && correct === null) || problemOfNumber(score, MARK) !== null}
            onPress={save}
            data-testid="exam-question-done"
          >
            <Words id="button.done" />
          </Button>
        </>
      }
    >
      <Select
        labelId="modals.examQuestionAddOrUpdateModal.selectQuestionTypeLabelText"
        value={type}
        onChange={(next) => next !== null && set('type', next)}
        options={QUESTION_TYPES.map((one) => ({ id: one.type, label: intl.formatMessage({ id: `exam.questionTypes.${one.type}` }) }))}
        // Its answers could not be read any more.
        disabled={isSaved}
        testId="exam-question-type"
      />
      <TextField
        labelId="modals.examQuestionAddOrUpdateModal.questionTitleInputText"
        value={title}
        onChange={(value) => set('title', value)}
        lines={2}
        autoFocus
        testId="exam-question-add-or-update-title-input"
      />
      <NumberField
        labelId="modals.examQuestionAddOrUpdateModal.questionScoreInputText"
        value={score}
        onChange={(value) => set('score', value)}
        {...MARK}
        placeholder="0"
        testId="exam-question-add-or-update-score-input"
      />
      {isChoice && (
        <fieldset>
          <legend className="mb-1 font-medium text-sm text-typo-primary">
            <Words id="modals.examQuestionAddOrUpdateModal.examChoicesEditor.title" />
          </legend>
          <p className={cx('mb-2 text-xs', correct === null ? 'text-warning' : 'text-typo-secondary')}>
            <Words id="exam.input.selectCorrectChoiceText" />
          </p>
          <ul className="flex flex-col gap-1">
            {choices.map((choice, index) => (
              <li
                key={choice.id}
                className="flex items-start gap-2"
                onPaste={pastedLines((titles) => set('choices', withTitles(choices, index, titles)))}
              >
                <button
                  type="button"
                  role="radio"
                  aria-checked={correct === choice.id}
                  aria-label={choice.title}
                  onClick={() => set('correct', choice.id)}
                  data-testid="exam-choice-correct"
                  className={cx(
                    'mt-2 flex size-7 shrink-0 items-center justify-center rounded-full border-2',
                    correct === choice.id ? 'border-success bg-success [--icon-color:var(--color-success-contrast-text)]' : 'border-field',
                  )}
                >
                  {correct === choice.id && <CheckIcon className="w-4.5" />}
                </button>
                <TextField
                  value={choice.title}
                  onChange={(text) => set('choices', withTitles(choices, index, [text]))}
                  className="flex-1 *:last:min-h-1 *:last:p-0"
                  aria-label={localizeDigits(index + 1)}
                  testId="editChoiceIcon"
                />
                <IconButton
                  aria-label={intl.formatMessage({ id: 'exam.buttons.deleteChoice' })}
                  color="secondary"
                  className="mt-0.5"
                  onPress={() => {
                    // Compares the objects, not their titles, so of two choices with the same text
                    // only the pressed one goes.
                    set(
                      'choices',
                      choices.filter((one) => one !== choice),
                    )
                    // Otherwise the question would name a choice that is gone as correct. With
                    // null the done button is disabled until another choice is marked.
                    if (correct === choice.id) set('correct', null)
                  }}
                  data-testid="deleteChoiceIcon"
                >
                  <MinusIcon />
                </IconButton>
              </li>
            ))}
          </ul>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: Enter in the field adds the choice */}
          <div
            className="mt-1 flex items-start gap-2"
            onKeyDown={(event) => {
              // While an input method composes a character, Enter confirms that character. Adding
              // then would take unfinished text as a choice.
              if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
              // Keeps the browser from also acting on the key, for example with a line break in
              // the field.
              event.preventDefault()
              add()
            }}
            onPaste={pastedLines(add)}
          >
            <span className="w-7 shrink-0" />
            <TextField
              value={added}
              onChange={(value) => set('added', value)}
              placeholder={capital(intl.formatMessage({ id: 'modals.examQuestionAddOrUpdateModal.examChoicesEditor.addNewChoiceInput' }))}
              className="flex-1"
              ref={newChoice}
              testId="add-new-choice-text-input"
            />
            <IconButton
              aria-label={intl.formatMessage({ id: 'exam.buttons.addNewChoice' })}
              color="primary"
              className="mt-0.5"
              disabled={added.trim() === ''}
              onPress={() => {
                // Adding empties the field, and pressing the button has taken the focus from it.
                add()
                // The next one is written right after it.
                newChoice.current?.focus()
              }}
              data-testid="addNewChoicePlusIcon"
            >
              <AddIcon />
            </IconButton>
          </div>
        </fieldset>
      )}
    </ModalFrame>
  )
}
