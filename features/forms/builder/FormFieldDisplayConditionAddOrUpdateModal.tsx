/*
 * Edits one test of another field's answer, held as three drafts: the field, the operator and the
 * constant to compare with. Each draft depends on the one before, so picking another field clears
 * the other two, and the later inputs appear only once the earlier ones are filled. The operators
 * offered follow from the type of the chosen field. Confirming hands one complete condition to the
 * caller through `onSave` and then closes; nothing is stored here.
 */
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { type Condition, newConditionId, OPERATORS, type Operator } from '../../../ui/elements/form/conditions'
import { type FormElement, FormFieldType as T, typesFor } from '../../../ui/elements/form/element'
import { FormField } from '../../../ui/elements/form/FormField'
import { cx } from '../../../ui/kit/components/cx'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'

/**
 * Shared with the formula editor, whose chips name operators with the same messages as this
 * dialog.
 */
export const CONDITION_ID = 'modals.formFieldDisplayConditionAddOrUpdate.'

const TEXTS: readonly number[] = [T.EDITTEXT_TEXT_SINGLELINE, T.EDITTEXT_TEXT_MULTILINE, T.QRCODE]
const ORDERED: readonly number[] = [T.EDITTEXT_NUMBER, T.PICKER_DATE, T.PICKER_TIME]
/** Answers that can be tested. */
export const TESTED = typesFor('tested')

/**
 * The order here is the order in the list. A number gets BIGGER, SMALLER, REGEX, EQUAL and ANY; a
 * date gets the same without REGEX; a type in neither array gets just EQUAL and ANY.
 */
const operatorsOf = (type: number): Operator[] => [
  ...(ORDERED.includes(type) ? (['BIGGER', 'SMALLER'] as const) : []),
  ...(TEXTS.includes(type) || type === T.EDITTEXT_NUMBER ? (['REGEX'] as const) : []),
  'EQUAL',
  'ANY',
]

/** One test of another answer. */
export function FormFieldDisplayConditionAddOrUpdateModal({
  condition,
  elements,
  onClose,
  onSave,
}: {
  /**
   * Null makes a new condition; otherwise its values fill the drafts at first.
   */
  condition: Condition | null
  elements: readonly FormElement[]
  onClose: () => void
  onSave: (condition: Condition) => void
}) {
  const intl = useIntl()
  const [fieldTag, setFieldTag] = useKept('fieldTag', condition?.fieldTag ?? null)
  const [operator, setOperator] = useKept('operator', condition?.operator ?? null)
  const [constant, setConstant] = useKept('constant', condition?.constant ?? null)
  // Undefined until a field is picked, and also when the field of an existing condition is not
  // among `elements`. The operator input is then hidden and confirming is disabled.
  const element = elements.find(({ tag }) => tag === fieldTag)
  const needsConstant = operator !== null && operator !== 'ANY'
  // An empty constant doesn't count as filled in, but the string "0" does, since it is a non-empty
  // string. ANY needs no constant at all.
  const isReady = element && operator !== null && (!needsConstant || Boolean(constant))
  const label = (name: string) => intl.formatMessage({ id: `${CONDITION_ID}${name}` })
  return (
    <ModalFrame
      onClose={onClose}
      isPart
      hasChanges={
        fieldTag !== (condition?.fieldTag ?? null) ||
        operator !== (condition?.operator ?? null) ||
        constant !== (condition?.constant ?? null)
      }
      width="xs"
      titleFormattedMessageId={`${CONDITION_ID}modalTitle`}
      onSubmit={() => {
        if (!isReady) return
        // An edited condition keeps its id, because the formula refers to it by that id. A
        // constant can still be in the draft after switching from EQUAL to ANY, so it is dropped
        // here.
        onSave({ id: condition?.id ?? newConditionId(), fieldTag: element.tag, operator, constant: needsConstant ? constant : null })
        onClose()
      }}
      submitTextId="button.confirm"
      isSubmitDisabled={!isReady}
      testId="form-condition"
    >
      <Select
        label={label('selectOneField')}
        value={fieldTag}
        onChange={(tag) => {
          setFieldTag(tag)
          // The old operator may not exist for the new type, and the old constant was an answer to
          // another field.
          setOperator(null)
          setConstant(null)
        }}
        options={elements.map(({ tag, title = '', type }) => ({
          id: tag,
          label: title,
          description: capital(intl.formatMessage({ id: `form.fieldTypes.${type}` })),
        }))}
        required
        autoFocus
        testId="form-condition-field"
      />
      {element && (
        <Select
          label={label('digitFieldConditionType')}
          value={operator}
          onChange={(next) => {
            setOperator(next)
            // A pattern and an answer are not interchangeable, so going to or from REGEX clears
            // the constant. Going from EQUAL to BIGGER keeps it.
            if (next === 'REGEX' || operator === 'REGEX') setConstant(null)
          }}
          options={operatorsOf(element.type).map((id) => ({ id, label: label(`digitTypes.${OPERATORS[id]}`) }))}
          required
          testId="form-condition-operator"
        />
      )}
      {element && operator === 'REGEX' && (
        <TextField label={label('digitTypes.regex')} isLatin value={constant ?? ''} onChange={setConstant} testId="form-condition-regex" />
      )}
      {element && needsConstant && operator !== 'REGEX' && (
        <div className={cx(element.type === T.PICKER_MULTI && 'contents')}>
          <FormField
            // It is compared with, not filled in: what the field asks of its answers doesn't hold here.
            element={{
              tag: element.tag,
              type: element.type,
              title: element.title ?? '',
              ...(element.options && { options: element.options }),
            }}
            value={constant}
            onChange={(value) => setConstant(typeof value === 'string' ? value : null)}
            forcedSingleSelect
          />
        </div>
      )}
    </ModalFrame>
  )
}
