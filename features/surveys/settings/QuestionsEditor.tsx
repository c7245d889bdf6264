/*
 * Lists the questions of a survey and edits one of them at a time in a modal on top. Nothing is
 * sent to the service from here: adding, editing and deleting end in onChange with a new list, and
 * whoever holds the draft saves it later. The inner editor keeps its own draft of four fields and
 * lays just the changed ones over the question as it is by then. It also passes on what the
 * question looked like when it was edited, so that work done meanwhile by others can be told from
 * this edit.
 */
import { useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { asRead } from '../../../api/direction'
import { deletionOf } from '../../../app/features/attempts'
import { useUpToDate } from '../../../app/history/up-to-date'
import { ask } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { capital, localizeDigits } from '../../../app/texts'
import { type Choice, withChoices, withTitles } from '../../../ui/elements/form/choices'
import { generateElementTag } from '../../../ui/elements/form/element'
import { withRow } from '../../../ui/elements/use-changes'
import { Button } from '../../../ui/kit/components/Button'
import { cx } from '../../../ui/kit/components/cx'
import { SwitchField } from '../../../ui/kit/components/fields/choices'
import { useDraft, useKept } from '../../../ui/kit/components/fields/draft'
import { pastedLines } from '../../../ui/kit/components/fields/pasted-lines'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { AddIcon, CloseIcon, DeleteIcon, EditIcon } from '../../../ui/kit/icons'
import { cutOff } from '../../../ui/kit/text/cut-off'
import { useKitTexts } from '../../../ui/kit/texts'
import { type Question, QuestionType as T } from '../definition'
import { RULES, sheets } from '../sheets'

export function QuestionsEditor({
  gid,
  isNew,
  saved,
  questions,
  onChange,
}: {
  gid: number
  /** Begins with a new question. */
  isNew: boolean
  /** As the survey has them by now. */
  saved: readonly Question[]
  questions: readonly Question[]
  /** `seen`: what was changed, where that is older than the questions. */
  onChange: (questions: readonly Question[], seen?: readonly Question[]) => void
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // An empty list also while nothing has been loaded, so it can't be taken for "nobody has
  // answered" until isLoading is false.
  const all = sheets.use({ id: gid })?.submission ?? []
  const isLoading = useUpToDate(groupPeer(gid)) === 'loading'
  // Null is closed, 'new' is a question that isn't in the list yet, and otherwise it is the
  // question whose edit button was pressed. That one may grow old, so below it serves mainly for
  // its id and is shown itself just when the list has lost it.
  const [editing, setEditing] = useKept<Question | 'new' | null>('question editing', isNew ? 'new' : null)
  const remove = async (question: Question) => {
    // The answers are unpacked first because deletionOf picks the wording of the confirmation from
    // the question's id and what was answered.
    const answers = all.map((sheet) => RULES.readAnswers(sheet.answers))
    if (await ask(deletionOf(question.id, answers), { what: question.title })) onChange(questions.filter(({ id }) => id !== question.id))
  }
  // withRow gives the arguments of onChange as a tuple: the list with this question put in by its
  // id, and the list that was seen, if there is one to tell of.
  const save = (question: Question, seen?: Question) => onChange(...withRow(questions, 'id', question, seen))
  return (
    <>
      <ul className="-mx-2 flex flex-col">
        {questions.map((question) => (
          <li key={question.id} className="flex min-h-14 items-center gap-1 rounded-lg px-2 hover:bg-background-backgroundLight">
            <span className="flex min-w-0 flex-1 flex-col">
              <span dir="auto" className={cx(cutOff(question.title), 'page-side text-sm text-typo-primary')}>
                {asRead(question.title)}
                {question.isRequired && <span className="ms-1 text-error">*</span>}
              </span>
              <span className="text-typo-secondary text-xs">{text(`survey.type${question.q_type}`)}</span>
            </span>
            <IconButton
              size="small"
              aria-label={`${intl.formatMessage({ id: 'button.edit' })}: ${question.title}`}
              onPress={() => setEditing(question)}
            >
              <EditIcon fontSize="small" color="secondary" />
            </IconButton>
            <IconButton
              size="small"
              aria-label={`${intl.formatMessage({ id: 'button.delete' })}: ${question.title}`}
              // Until it is known how many have answered.
              disabled={isLoading}
              onPress={() => void remove(question)}
            >
              <DeleteIcon fontSize="small" color="error" />
            </IconButton>
          </li>
        ))}
      </ul>
      <Button
        variant="tonal"
        fullWidth
        className="mt-2"
        startIcon={<AddIcon className="w-5" />}
        onPress={() => setEditing('new')}
        data-testid="survey-newQuestion"
      >
        {text('survey.addQuestion')}
      </Button>
      {editing && (
        <QuestionEditor
          // As it is by now, unless somebody else has deleted it.
          question={editing === 'new' ? null : (questions.find(({ id }) => id === editing.id) ?? editing)}
          isSaved={editing !== 'new' && saved.some(({ id }) => id === editing.id)}
          others={questions}
          onClose={() => setEditing(null)}
          onSave={save}
        />
      )}
    </>
  )
}

/**
 * What the form edits. The type goes by another name here than in a question, where it is q_type,
 * so columnsOf has to translate before anything is handed out.
 */
interface Fields {
  type: number
  title: string
  isRequired: boolean
  choices: readonly Choice[]
}

/**
 * A new question starts without choices. Their part of the form stays hidden until the type asks
 * for them.
 */
const EMPTY: Fields = { type: T.POINT, title: '', isRequired: false, choices: [] }

/** These fields as a question holds them. */
const columnsOf = ({ type, ...others }: Partial<Fields>): Partial<Question> => ({ ...others, ...(type !== undefined && { q_type: type }) })

/**
 * Edits a single question and closes after handing it to onSave. It opens with the fields of the
 * question, or with EMPTY when there is none, and stays open as long as the title is blank or
 * choices are lacking.
 */
function QuestionEditor({
  question,
  isSaved,
  others,
  onClose,
  onSave,
}: {
  question: Question | null
  /**
   * Locks the type. A question that was added but not saved with the survey yet can still change
   * its type.
   */
  isSaved: boolean
  /**
   * Their ids are needed to make one for a new question.
   */
  others: readonly Question[]
  onClose: () => void
  /** `seen`: what stood there when it was changed. */
  onSave: (question: Question, seen?: Question) => void
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const kit = useKitTexts()
  // Made anew only when the question changes, so typing doesn't hand useDraft another starting
  // point with each render.
  const stored = useMemo((): Fields => {
    if (!question) return EMPTY
    const { q_type: type, title, isRequired, choices } = question
    return { type, title, isRequired, choices }
  }, [question])
  const { fields, set, changes, seen, hasChanges } = useDraft(stored)
  const { type, title, isRequired, choices } = fields
  const [isTried, setTried] = useState(false)
  /** Whoever adds a choice goes on by writing it. */
  const [hasAdded, setAdded] = useState(false)
  // Blank choices neither count nor get saved. With "Good", " " and "Bad" two are given and the
  // question can be saved; with "Good" and " " it can't.
  const given = choices.filter((choice) => choice.title.trim() !== '')
  const lacksChoices = type === T.MULTIPLE_CHOICE && given.length < 2
  // Typing, adding and pasting all come through here: the titles are written from position `at`
  // on, and a position behind the last choice adds one. With two choices, put(2, ['']) makes a
  // third.
  const put = (at: number, titles: readonly string[]) => set('choices', withTitles(choices, at, titles))
  const addChoice = () => {
    // The added field mounts with autoFocus because of this. Until then, the two blank fields that
    // come with the type leave the focus where it is.
    setAdded(true)
    put(choices.length, [''])
  }
  const save = () => {
    // Comes before the check, since a save that stops there has to show which fields are missing.
    setTried(true)
    if (title.trim() === '' || lacksChoices) return
    // Choices go along only if they or the type were changed. A new title alone leaves them out,
    // so choices that somebody else has edited meanwhile stay. A change from multiple choice to
    // yes or no sends an empty list, which clears them.
    const done = {
      ...changes,
      ...((changes.choices || changes.type !== undefined) && { choices: type === T.MULTIPLE_CHOICE ? given : [] }),
    }
    // Taken anew for an edited question, too, not just for a new one.
    const sort_key = Date.now()
    if (question) {
      // The question as it was when the editing began. withChoices compares its choices with the
      // new ones, and comes after columnsOf(done) so that its result counts. An empty list of
      // choices is truthy and goes through it as well.
      const saw = { ...question, ...columnsOf(seen) }
      onSave({ ...question, ...columnsOf(done), ...(done.choices && withChoices(saw, done.choices)), sort_key }, saw)
    } else {
      const ids = others.map((one) => one.id)
      // Takes all the fields, not just the changes: a type or a switch that nobody touched would
      // otherwise be missing from the new question. The changes come last, for the choices without
      // blanks.
      onSave({ id: generateElementTag(ids, 'q'), sort_key, ...columnsOf({ ...fields, ...done }) } as Question)
    }
    onClose()
  }
  return (
    <ModalFrame
      onClose={onClose}
      isPart
      hasChanges={hasChanges}
      width="xs"
      title={capital(text(question ? 'survey.editQuestion' : 'survey.addQuestion'))}
      onSubmit={save}
      submitTextId="button.save"
      testId="survey-question-editor"
    >
      <Select<number>
        labelId="modals.formFieldAddOrUpdate.type"
        value={type}
        onChange={(next) => {
          // A question can't be without a type, so an emptied selection changes nothing.
          if (next === null) return
          set('type', next)
          // Two blank fields, as a question of this type needs at least two choices. Choices that
          // are there already stay in the draft when the type is switched away and back; save is
          // what drops them.
          if (next === T.MULTIPLE_CHOICE && choices.length === 0) put(0, ['', ''])
        }}
        options={[T.POINT, T.YES_NO, T.EXPLANATION, T.MULTIPLE_CHOICE].map((id) => ({ id, label: text(`survey.type${id}`) }))}
        // Its answers could not be read any more.
        disabled={isSaved}
        testId="survey-question-type"
      />
      <TextField
        label={text('survey.question')}
        value={title}
        onChange={(value) => set('title', value)}
        lines={2}
        required
        showError={isTried}
        autoFocus
        testId="survey-question-title"
      />
      {type === T.MULTIPLE_CHOICE && (
        <fieldset className="mb-3">
          <legend className="mb-1.5 font-medium text-sm text-typo-primary">{text('survey.choices')}</legend>
          {choices.map((choice, index) => (
            // biome-ignore lint/a11y/noStaticElementInteractions: hears what is typed in its field
            <div
              key={choice.id}
              className="flex items-start gap-1"
              onPaste={pastedLines((titles) => put(index, titles))}
              onKeyDown={(event) => {
                // Enter leads to the next choice. In one without words it saves, as everywhere.
                if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement) || !choice.title.trim()) return
                // Enter would submit the form otherwise.
                event.preventDefault()
                // Behind the last choice comes the button that adds one. It holds no input, so
                // there the search gives nothing and a choice is added.
                const next = event.currentTarget.nextElementSibling?.querySelector('input')
                if (next) next.focus()
                else addChoice()
              }}
            >
              <TextField
                className="-mb-3 flex-1"
                placeholder={text('survey.newChoice')}
                value={choice.title}
                onChange={(value) => put(index, [value])}
                required={lacksChoices}
                showError={isTried}
                autoFocus={hasAdded}
                testId={`survey-choice-${index}`}
              />
              <IconButton
                aria-label={`${kit('remove')}: ${choice.title || localizeDigits(index + 1)}`}
                tooltip={false}
                onPress={() =>
                  set(
                    'choices',
                    choices.filter(({ id }) => id !== choice.id),
                  )
                }
                className="mt-0.5"
              >
                <CloseIcon fontSize="small" color="secondary" />
              </IconButton>
            </div>
          ))}
          <Button startIcon={<AddIcon className="w-5" />} onPress={addChoice} className="mt-2" data-testid="survey-newChoice">
            {text('survey.newChoice')}
          </Button>
        </fieldset>
      )}
      <SwitchField
        label={text('survey.isRequired')}
        value={isRequired}
        onChange={(value) => set('isRequired', value)}
        testId="survey-question-required"
      />
    </ModalFrame>
  )
}
