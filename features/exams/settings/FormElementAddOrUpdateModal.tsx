/*
 * Edits one element of a sign-up form in a dialog and hands the result to the caller in one go.
 * The element, or a blank one for a new entry, is captured once as `first`; the inputs then change
 * a kept draft, `fields`, whose type decides which inputs are shown. Pressing done passes the
 * draft and `first` to onSave and closes the dialog. Nothing is passed on while typing, so closing
 * without done leaves the caller's list as it was.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { equal } from '../../../app/state'
import { capital } from '../../../app/texts'
import { type FormElement, generateElementTag, OPTION_TYPES, FormFieldType as T } from '../../../ui/elements/form/element'
import { Button } from '../../../ui/kit/components/Button'
import { SwitchField } from '../../../ui/kit/components/fields/choices'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Words } from '../Words'

/** Those that a sign-up takes, in the order of the choice. */
const TYPES = [
  T.HEADER,
  T.PICKER_DATE,
  T.PICKER_TIME,
  T.EDITTEXT_TEXT_SINGLELINE,
  T.EDITTEXT_TEXT_MULTILINE,
  T.EDITTEXT_NUMBER,
  T.PICKER_SINGLE,
  T.PICKER_MULTI,
  T.QRCODE,
  T.SWITCH,
  T.USER_INFORMATION,
]

const text = (name: string) => `modals.examFormElementAddOrUpdateModal.${name}`

/** One element of an exam's sign-up form. */
export function FormElementAddOrUpdateModal({
  element,
  isSaved,
  taken,
  onSave,
  onDelete,
  onClose,
}: {
  /**
   * Undefined for a new element: the dialog then starts from a blank one and has no delete button.
   */
  element: FormElement | undefined
  /**
   * Locks the choice of type, while title, hint and options can still be changed.
   */
  isSaved: boolean
  /**
   * The tags already in use, from which generateElementTag makes one for a new element.
   */
  taken: readonly string[]
  /** `seen`: as it was when this was opened. */
  onSave: (element: FormElement, seen: FormElement) => void
  /** Asks first, and tells whether it was deleted. Left out while nobody knows what goes with it. */
  onDelete: ((tag: string) => Promise<boolean>) | undefined
  /**
   * Also called after a deletion, but only if onDelete resolved to true; if the person says no,
   * the dialog stays open with its draft.
   */
  onClose: () => void
}) {
  const intl = useIntl()
  // The initializer runs once, on mount. A new element therefore keeps one tag across renders, and
  // `first` stays what the person started from even if `element` changes meanwhile. Both
  // hasChanges and the `seen` argument of onSave rely on that.
  const [first] = useState<FormElement>(
    () =>
      element ?? {
        type: T.EDITTEXT_TEXT_SINGLELINE,
        title: '',
        hint: '',
        required: false,
        inSummary: false,
        tag: generateElementTag(taken),
        options: [],
        userExtKey: '',
      },
  )
  const [fields, setFields] = useKept('element', first)
  // Merges into the latest draft instead of this render's `fields`, so that two changes in a row
  // both survive. Switching the type changes nothing but `type`: a hint or options entered before
  // stay in the draft, even while their inputs are hidden.
  const set = (changes: Partial<FormElement>) => setFields((before) => ({ ...before, ...changes }))
  const { type } = fields
  const isAsking = type !== T.HEADER
  // A header has only a title. User information can be shown in the summary, but has a key in
  // place of the hint and the required switch.
  const isFilledIn = isAsking && type !== T.USER_INFORMATION
  return (
    <ModalFrame
      onClose={onClose}
      hasChanges={!equal(fields, first)}
      isPart
      width="xs"
      fullScreenBelow="sm"
      titleFormattedMessageId={text('modalTitle')}
      testId="exam-element-modal"
      foot={
        <>
          {element && (
            <Button
              color="error"
              className="me-auto"
              disabled={!onDelete}
              onPress={async () => (await onDelete?.(element.tag)) && onClose()}
            >
              <Words id="button.delete" />
            </Button>
          )}
          <Button
            variant="contained"
            onPress={() => {
              // Blank options are dropped here and not while typing, because the text field is
              // rebuilt from the draft at each change and a new line would vanish at once. Typing
              // "Red", an empty line and " Blue " keeps three entries in the draft and saves Red
              // and Blue. Duplicates stay.
              onSave({ ...fields, options: (fields.options ?? []).map((option) => option.trim()).filter(Boolean) }, first)
              onClose()
            }}
            data-testid="exam-element-done"
          >
            <Words id="button.done" />
          </Button>
        </>
      }
    >
      <Select
        labelId={text('labels.fieldType')}
        value={type}
        onChange={(next) => next !== null && set({ type: next })}
        options={TYPES.map((id) => ({ id: id as number, label: capital(intl.formatMessage({ id: `exam.formFieldTypes.${id}` })) }))}
        disabled={isSaved}
        isSearchable={false}
        testId="exam-element-type"
      />
      <TextField
        labelId={text('labels.fieldTitle')}
        value={fields.title ?? ''}
        onChange={(title) => set({ title })}
        autoFocus
        testId="exam-element-title"
      />
      {type === T.USER_INFORMATION && (
        <TextField
          labelId={text('labels.userExtKey')}
          value={fields.userExtKey ?? ''}
          onChange={(userExtKey) => set({ userExtKey })}
          isLatin
        />
      )}
      {isFilledIn && <TextField labelId={text('labels.fieldHint')} value={fields.hint ?? ''} onChange={(hint) => set({ hint })} />}
      {OPTION_TYPES.includes(type) && (
        <TextField
          labelId={text('labels.choicesText')}
          value={(fields.options ?? []).join('\n')}
          onChange={(lines) => set({ options: lines === '' ? [] : lines.split('\n') })}
          lines={3}
          testId="exam-element-options"
        />
      )}
      {isAsking && (
        <SwitchField labelId={text('showInSummary')} value={fields.inSummary ?? false} onChange={(inSummary) => set({ inSummary })} />
      )}
      {isFilledIn && (
        <SwitchField labelId={text('isRequired')} value={fields.required ?? false} onChange={(required) => set({ required })} />
      )}
    </ModalFrame>
  )
}
