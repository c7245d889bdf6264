/*
 * Edits a display formula as a row of tokens with a caret between them, where a token is either a
 * sign or the id of a condition. Keys, buttons and the condition dialog all end in `write`, which
 * joins the tokens with spaces and reports them to the parent together with the conditions they
 * name. The formula and conditions belong to the parent; only the caret and the open dialog are
 * held here. Conditions are drawn as chips, and signs as words or characters.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { capital, dayHere, formatDateByLocale, localizeDigits } from '../../../app/texts'
import { plainAnswer, timeText } from '../../../ui/elements/form/answer-words'
import {
  type Condition,
  compileFormula,
  type DisplayConditions,
  OPERATORS,
  type Operator,
  tokensOf,
} from '../../../ui/elements/form/conditions'
import { type FormElement, readMinutes, FormFieldType as T } from '../../../ui/elements/form/element'
import { Button } from '../../../ui/kit/components/Button'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { box, FieldFrame } from '../../../ui/kit/components/fields/field'
import { AddIcon, CloseIcon } from '../../../ui/kit/icons'
import { useKitTexts } from '../../../ui/kit/texts'
import { CONDITION_ID, FormFieldDisplayConditionAddOrUpdateModal, TESTED } from './FormFieldDisplayConditionAddOrUpdateModal'

/**
 * Serves both as the buttons below the field and as the keys that can be typed in it.
 */
const SIGNS = ['&', '|', '!', '(', ')'] as const
/** Message ids of the signs that people know as words. */
const WORDS: Readonly<Record<string, string>> = { '&': 'and', '|': 'or', '!': 'not' }
const ID = 'modals.formFieldDisplayConditions.'

/** When an element is shown: tests of other answers, joined by "and", "or", "not" and parentheses. */
export function FormulaEditor({
  value,
  onChange,
  elements,
}: {
  value: DisplayConditions
  onChange: (value: DisplayConditions) => void
  elements: readonly FormElement[]
}) {
  const intl = useIntl()
  // A formula that can't be split into tokens is shown as an empty one.
  const tokens = tokensOf(value.formula) ?? []
  // The number of tokens before the caret, from 0 to `tokens.length`; it starts at the end.
  const [caret, setCaret] = useState(tokens.length)
  const [editing, setEditing] = useKept<Condition | 'new' | null>('editedCondition', null)
  const field = useRef<HTMLDivElement>(null)
  // The formula can get shorter without the caret being moved, as when a chip is removed: with the
  // caret at 3 and 2 tokens left, it is taken as 2.
  const at = Math.min(caret, tokens.length)
  // An empty formula is not an error, so it is not compiled.
  const isWrong = tokens.length > 0 && !compileFormula(value.formula)
  const tested = elements.filter(({ type }) => TESTED.includes(type))

  // Parentheses have no entry in `WORDS` and are shown as they are.
  const wordOf = (sign: string) => (WORDS[sign] ? intl.formatMessage({ id: `${ID}formulaEditor.${WORDS[sign]}` }) : sign)
  const write = (next: readonly string[], conditions = value.conditions) => {
    // A condition lasts as long as its id is in the formula, so removing its last token removes it
    // too. For the same reason a new condition must be passed in the same call as its token.
    onChange({ formula: next.join(' '), conditions: conditions.filter(({ id }) => next.includes(id)) })
  }
  const insert = (token: string, conditions?: readonly Condition[]) => {
    write(tokens.toSpliced(at, 0, token), conditions)
    setCaret(at + 1)
    // Pressing a sign's button takes the focus away, and typing should go on in the field.
    field.current?.focus()
  }
  const saveCondition = (condition: Condition) => {
    // An edited condition keeps its id, so its tokens and the caret stay where they are and only
    // the test is replaced.
    if (value.conditions.some(({ id }) => id === condition.id))
      return write(
        tokens,
        value.conditions.map((one) => (one.id === condition.id ? condition : one)),
      )
    // Two tests side by side say nothing; most often both are meant.
    const isBeside = at > 0 && !['&', '|', '!', '('].includes(tokens[at - 1]!)
    // With the formula "c1" and the caret at 1, adding c2 gives "c1 & c2" and moves the caret to
    // 3. After "(" or at the very start just the id goes in.
    const added = isBeside ? ['&', condition.id] : [condition.id]
    write(tokens.toSpliced(at, 0, ...added), [...value.conditions, condition])
    setCaret(at + added.length)
    field.current?.focus()
  }
  const press = (event: KeyboardEvent) => {
    // Key presses on the buttons inside the chips bubble up to here too. Without this, Backspace
    // on a focused chip button would delete a token at the caret.
    if (event.target !== field.current) return
    const { key } = event
    const isBack = key === 'Backspace'
    // Tokens run from right to left in such a layout, so there the left arrow leads towards the
    // end of the formula.
    const forward = getComputedStyle(event.currentTarget).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight'
    if ((SIGNS as readonly string[]).includes(key)) insert(key)
    else if (isBack && at > 0) {
      // Removes one whole token before the caret, be it a sign or a complete condition.
      write(tokens.toSpliced(at - 1, 1))
      setCaret(at - 1)
    } else if (key === 'ArrowLeft' || key === 'ArrowRight') setCaret(Math.max(0, Math.min(tokens.length, at + (key === forward ? 1 : -1))))
    else return
    // Reached only by keys handled above. Others, such as Tab, have returned already and keep what
    // the browser does with them.
    event.preventDefault()
  }
  // With no fields to test there is nothing to build. An existing formula is still shown, so that
  // it can be changed or emptied. The hooks must stay above this return, since React needs them
  // called in the same order on every render.
  if (tested.length === 0 && tokens.length === 0) return null
  return (
    <FieldFrame
      id="form-field-conditions"
      name={intl.formatMessage({ id: 'modals.formFieldAddOrUpdate.displayConditions' })}
      message={tokens.length > 0 && intl.formatMessage({ id: `${ID}formulaEditor.${isWrong ? 'invalidFormula' : 'instructions'}` })}
      isInvalid={isWrong}
    >
      <div
        ref={field}
        role="textbox"
        tabIndex={0}
        aria-labelledby="form-field-conditions-label"
        aria-describedby="form-field-conditions-message"
        onKeyDown={press}
        className={box(isWrong, 'group/formula min-h-14 cursor-text flex-wrap gap-x-1 gap-y-1.5 p-2 outline-none focus:border-primary')}
        data-testid="form-field-conditions"
      >
        {tokens.length === 0 && (
          <span className="px-1 text-typo-hint">{capital(intl.formatMessage({ id: `${ID}formulaEditor.insertFormula` }))}</span>
        )}
        {tokens.map((token, index) => {
          // A token that is no condition's id is drawn as a sign, and a click on it puts the caret
          // right after it.
          const condition = value.conditions.find(({ id }) => id === token)
          return (
            <span key={index} className="contents">
              {index === at && <Caret />}
              {condition ? (
                <Chip
                  condition={condition}
                  elements={elements}
                  onOpen={() => setEditing(condition)}
                  onRemove={() => write(tokens.toSpliced(index, 1))}
                />
              ) : (
                // biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys reach the same place
                // biome-ignore lint/a11y/useKeyWithClickEvents: see above
                <span onClick={() => setCaret(index + 1)} className="px-1.5 font-bold text-base text-primary">
                  {wordOf(token)}
                </span>
              )}
            </span>
          )
        })}
        {at === tokens.length && <Caret />}
      </div>
      <div className="mt-2 flex items-center gap-1">
        <Button
          variant="tonal"
          size="small"
          startIcon={<AddIcon className="w-4" />}
          onPress={() => setEditing('new')}
          data-testid="form-condition-add"
        >
          {intl.formatMessage({ id: 'button.add' })}
        </Button>
        <span className="flex-1" />
        {tokens.length > 0 &&
          SIGNS.map((sign) => (
            <Button key={sign} size="small" color="secondary" onPress={() => insert(sign)} className="h-8 min-w-8 px-2 font-bold text-sm">
              {wordOf(sign)}
            </Button>
          ))}
      </div>
      {editing && (
        <FormFieldDisplayConditionAddOrUpdateModal
          condition={editing === 'new' ? null : editing}
          elements={tested}
          onClose={() => setEditing(null)}
          onSave={saveCondition}
        />
      )}
    </FieldFrame>
  )
}

/**
 * Visible only while the surrounding box itself has the focus, through its `group/formula` class.
 */
const Caret = () => (
  <span aria-hidden="true" className="-mx-0.5 hidden h-5 w-0.5 animate-pulse bg-primary group-focus/formula:inline-block" />
)

function Chip({
  condition,
  elements,
  onOpen,
  onRemove,
}: {
  condition: Condition
  elements: readonly FormElement[]
  onOpen: () => void
  onRemove: () => void
}) {
  const intl = useIntl()
  const text = useKitTexts()
  // Looked up in the full list, not just in the testable fields. If the field is gone, the chip
  // shows the operator and constant without a title.
  const element = elements.find(({ tag }) => tag === condition.fieldTag)
  const operator = OPERATORS[condition.operator as Operator]
  // Parts without text are dropped before joining, so an ANY test reads as just the title and the
  // operator. The full name is also the tooltip, as a long one is cut off in the chip.
  const name = [
    element?.title,
    operator && intl.formatMessage({ id: `${CONDITION_ID}digitTypes.${operator}` }),
    constantText(condition, element),
  ]
    .filter(Boolean)
    .join(' ')
  return (
    <span className="inline-flex h-8 min-w-0 max-w-full items-center rounded-full bg-background-backgroundLight ps-1 pe-1">
      <button type="button" onClick={onOpen} title={name} className="min-w-0 truncate rounded-full px-2 text-sm text-typo-primary">
        <bdi>{name}</bdi>
      </button>
      <button
        type="button"
        onClick={onRemove}
        aria-label={`${text('remove')} ${name}`}
        className="flex size-6 shrink-0 items-center justify-center rounded-full hover:bg-background-backgroundDark"
      >
        <CloseIcon color="secondary" className="w-4" />
      </button>
    </span>
  )
}

/**
 * Puts the stored string into the words of the field's type. If the field is missing, the type is
 * unknown and the string is shown as stored.
 */
function constantText({ constant, operator }: Condition, element: FormElement | undefined): string {
  if (constant === null || operator === 'ANY') return ''
  if (element?.type === T.PICKER_DATE) return formatDateByLocale(dayHere(Number(constant)), 'D MMMM YYYY', 'jD jMMMM jYYYY')
  // A time that can't be read is shown as minute 0.
  if (element?.type === T.PICKER_TIME) return timeText(readMinutes(constant) ?? 0)
  if (element?.type === T.SWITCH) return plainAnswer(element, constant) ?? constant
  // Digits are localized for number fields only; the text of other fields, and so a pattern on
  // them, stays exactly as it was entered.
  return element?.type === T.EDITTEXT_NUMBER ? localizeDigits(constant) : constant
}
