/*
 * Edits one element of a form in a draft that has a slot for the settings of all types. `isUsed`
 * decides by the chosen type which inputs appear, and small helpers build the repeated ones from
 * the name of a draft field, which also finds their label, error and test id. Some rules for input
 * rule each other out, which is kept up by disabling switches. On saving, `problemsOf` has to find
 * nothing before `toElement` turns the draft into an element for the caller, who may still refuse
 * it.
 */
import { type ReactNode, useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { equal } from '../../../app/state'
import { capital, getLanguage } from '../../../app/texts'
import { DIVISION_LEVELS, type FormElement, readElements, FormFieldType as T, typesFor } from '../../../ui/elements/form/element'
import { FormField } from '../../../ui/elements/form/FormField'
import { DEFAULT_ENDINGS } from '../../../ui/elements/form/rules'
import { CheckboxField, ColorField, SwitchField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { FieldFrame } from '../../../ui/kit/components/fields/field'
import { NumberField } from '../../../ui/kit/components/fields/NumberField'
import { MultiSelect, Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { NOTE_COLORS } from '../../../ui/kit/theme/palettes'
import { ColumnsEditor } from './ColumnsEditor'
import { FormulaEditor } from './FormulaEditor'
import { type FieldDraft, isUsed, linesOf, problemsOf, toDraft, toElement, toggleDivision } from './field'
import { GuideField } from './GuideField'

/**
 * The types a new element can have; the component narrows them further by language.
 */
const TYPES = typesFor('offered')

/**
 * Picks the draft fields that hold plain text. One that may also be null does not extend `string`
 * and drops out, so `textInput` can pass the value on without a fallback.
 */
type TextName = { [Name in keyof FieldDraft]: FieldDraft[Name] extends string ? Name : never }[keyof FieldDraft]
/**
 * Picks fields that may be null, then keeps those with texts in `LIMITS`. A nullable field such as
 * `mask` is thus no limit.
 */
type LimitName = { [Name in keyof FieldDraft]: null extends FieldDraft[Name] ? Name : never }[keyof FieldDraft] & keyof typeof LIMITS
/**
 * Yes-or-no fields, for which `flag` draws a switch.
 */
type FlagName = { [Name in keyof FieldDraft]: FieldDraft[Name] extends boolean ? Name : never }[keyof FieldDraft]

/** Each limit with the texts of its switch and of its value. */
const LIMITS = {
  minValidation: ['hasDigitLowerLimit', 'digitLowerLimit'],
  maxValidation: ['hasDigitUpperLimit', 'digitUpperLimit'],
  megabytes: ['hasFileSizeLimit', 'fileSizeLimit'],
  durationLimit: ['hasVideoDurationLimit', 'videoDurationLimit'],
  maxFileCount: ['hasPicSizeLimit', 'maxFileCount'],
  maxUserCount: ['hasUserCountLimit', 'maxUserCount'],
} as const

/**
 * Null means switched off, while an empty text means switched on and not filled in yet. The
 * difference is what keeps an input open after its switch was turned on.
 */
const isOn = (value: string | null) => value !== null

/** One element of a form: offers what its type uses, and hands out the whole element. */
export function FormFieldAddOrUpdateModal({
  field,
  saved,
  pageTag,
  elements,
  mayDeleteColumn,
  onClose,
  onSave,
}: {
  /** Null for a new one. */
  field: FormElement | null
  /** As the form has it by now. Until then nobody has an answer in it, so it may still become something else. */
  saved: FormElement | undefined
  /**
   * Goes into the base of a new element; an existing one is taken as it is.
   */
  pageTag: string
  /**
   * All elements, the edited one included. It is taken out for checks and formulas, but its tag
   * stays among those given to `toElement`.
   */
  elements: readonly FormElement[]
  /** For a table. */
  mayDeleteColumn: ((column: FormElement) => Promise<boolean>) | undefined
  onClose: () => void
  /** Takes what the person saw, too. False when the form can't have it so: the editor stays open. */
  onSave: (field: FormElement, seen: FormElement | null) => boolean
}) {
  const intl = useIntl()
  // Kept in state for its identity: a new object on each render would make `stored` be computed
  // anew each time, and the draft would be handed a new base.
  const [fresh] = useState(() => ({ pageTag, type: T.EDITTEXT_TEXT_SINGLELINE }))
  const before: Partial<FormElement> = field ?? fresh
  // Follows `field`, so when the parent passes a newer version of the element, the base of the
  // draft is renewed with it.
  const stored = useMemo(() => toDraft(before), [before])
  const { fields: draft, set, seen, hasChanges } = useDraft(stored)
  const [isTried, setTried] = useState(false)
  // An element is neither compared with itself nor offered to its own conditions. For a new one,
  // nothing is taken out.
  const others = elements.filter(({ tag }) => tag !== field?.tag)
  const problems = problemsOf(draft, others)
  // Asks about the type in the draft, not the stored one, so the inputs change as soon as another
  // type is chosen.
  const uses = (name: keyof FieldDraft) => isUsed(name, draft.type)

  const id = (name: string) => `modals.formFieldAddOrUpdate.${name}`
  const label = (name: string) => intl.formatMessage({ id: id(name) })
  // What inputs have in common. `showError` holds errors back until the first attempt to save,
  // although `problems` is worked out on each render.
  const shared = (name: keyof FieldDraft) => ({
    error: problems[name] ? intl.formatMessage({ id: problems[name] }) : null,
    showError: isTried,
    testId: `form-field-${name}`,
  })
  // Gives false for a type that does not use the field, and React draws nothing for it. `more` is
  // spread last, so a caller can override what stands before it.
  const textInput = (name: TextName, more: Partial<React.ComponentProps<typeof TextField>> = {}) =>
    uses(name) && <TextField {...shared(name)} label={label(name)} value={draft[name]} onChange={(value) => set(name, value)} {...more} />
  // `labelName` is for a text that goes by another name than the field: `isMobileValidation` is
  // labelled with `isPhoneNumber`.
  const flag = (name: FlagName, disabled = false, labelName: string = name) =>
    uses(name) && (
      <SwitchField
        label={label(labelName)}
        value={draft[name]}
        onChange={(value) => set(name, value)}
        disabled={disabled}
        testId={`form-field-${name}`}
      />
    )
  // A switch and, while it is on, a number. Turning it on stores an empty text, which opens the
  // input; turning it off stores null, and the number typed before is gone. Sizes in megabytes
  // take two decimals, the other limits whole numbers.
  const limit = (name: LimitName, disabled = false): ReactNode =>
    uses(name) && (
      <div>
        <SwitchField
          label={label(LIMITS[name][0])}
          value={isOn(draft[name])}
          onChange={(value) => set(name, value ? '' : null)}
          disabled={disabled}
          testId={`form-field-${name}-on`}
        />
        {isOn(draft[name]) && (
          <NumberField
            {...shared(name)}
            label={label(LIMITS[name][1])}
            value={draft[name] ?? ''}
            onChange={(value) => set(name, value)}
            decimals={name === 'megabytes' ? 2 : 0}
            disabled={disabled}
            maxDigits={9}
            autoFocus
          />
        )}
      </div>
    )

  const save = () => {
    // Comes before the check, so that a refused attempt brings the errors into view.
    setTried(true)
    if (Object.keys(problems).length > 0) return
    const tags = elements.map(({ tag }) => tag)
    // The draft as the person found it: what is stored now, with the values the draft reports as
    // seen laid over it.
    const old = { ...stored, ...seen }
    // If that equals what is stored, the given element already says what was seen, and it is
    // passed as it is. Otherwise an element is built from the older values. A new element has
    // nothing that could have been seen, so null goes out.
    const saw = field && !equal(old, stored) ? toElement(old, field, tags) : field
    // Closes when the caller accepts; on false the editor stays open with the draft intact.
    if (onSave(toElement(draft, before, tags), saw)) onClose()
  }

  // Country divisions are offered in Persian. An element that already has this type keeps it among
  // the choices in other languages too, or the select would have no entry for its value.
  const types = TYPES.filter((type) => type !== T.COUNTRY_DIVISION || type === field?.type || getLanguage() === 'fa')
  // An empty limit counts already: turning on its switch is enough to lock the pattern.
  const hasLimits = isOn(draft.minValidation) || isOn(draft.maxValidation)
  // Null means that no fixed list exists for the type, and the endings are typed as text instead.
  const endings = endingChoices(draft.type)
  const isNumber = draft.type === T.EDITTEXT_NUMBER

  // Limits and a pattern exclude each other, and a mask excludes a pattern, hidden characters and
  // the phone check. Whichever is on disables the switches of its rivals, so it has to be turned
  // off first: with a mask on, even an empty one, the pattern can't be turned on. The field for
  // the default value is a live one built from the draft, but with the stored conditions, so a
  // half-written formula does not reach it. Its key is the type, so another type starts it afresh.
  return (
    <ModalFrame
      onClose={onClose}
      hasChanges={hasChanges}
      isPart
      width="xs"
      fullScreenBelow="sm"
      titleFormattedMessageId={id(`modalTitle.${field ? 'update' : 'add'}`)}
      onSubmit={save}
      submitTextId="button.save"
      testId="form-field-editor"
    >
      <Select<number>
        label={label('type')}
        value={draft.type}
        onChange={(type) => {
          // An emptied choice is ignored, because an element must have a type. The default value
          // is cleared along with a change, since an answer to one type need not fit another.
          if (type === null) return
          set('type', type)
          set('defaultValue', null)
        }}
        options={types.map((type) => ({ id: type, label: capital(intl.formatMessage({ id: `form.fieldTypes.${type}` })) }))}
        disabled={saved !== undefined}
        testId="form-field-type"
      />
      {textInput('title', { required: true, autoFocus: true, lines: draft.type === T.NOTE ? 4 : 1 })}
      {uses('photoContent') && (
        <GuideField
          {...shared('photoContent')}
          value={draft.photoContent}
          onChange={(value) => set('photoContent', value)}
          isVideo={false}
        />
      )}
      {uses('videoContent') && (
        <GuideField {...shared('videoContent')} value={draft.videoContent} onChange={(value) => set('videoContent', value)} isVideo />
      )}
      {uses('color') && (
        <ColorField labelId="modals.editGroup.color" value={draft.color} onChange={(value) => set('color', value)} colors={NOTE_COLORS} />
      )}
      {textInput('hint', { lines: 2 })}
      {textInput('options', { lines: 3, required: true, hint: label('optionsHint') })}
      {uses('columns') && (
        <ColumnsEditor
          {...shared('columns')}
          value={draft.columns}
          onChange={(value) => set('columns', value)}
          saved={readElements(saved?.schema)}
          mayDelete={mayDeleteColumn}
        />
      )}
      {uses('display') && (
        <FieldFrame id="form-field-display" name={label('countryDivisions')}>
          <div className="grid grid-cols-2 gap-x-4">
            {DIVISION_LEVELS.slice(1).map((level, index) => (
              <CheckboxField
                key={level}
                label={intl.formatMessage({ id: `form.countryDivisionTypes.${index + 2}` })}
                value={draft.display[level]}
                disabled={level === 'province'}
                onChange={(value) => set('display', toggleDivision(draft.display, level, value))}
              />
            ))}
          </div>
        </FieldFrame>
      )}
      {textInput('fetchURL', { type: 'url', required: true, placeholder: 'https://' })}
      {textInput('dataVersionHeaderKey', { isLatin: true, required: true })}
      {textInput('cascadeLevels', { lines: 3, required: true, hint: label('cascadeLevelsHint') })}
      {uses('seed') && (
        <div className="grid grid-cols-2 gap-3">
          {(['seed', 'step'] as const).map((name) => (
            <NumberField
              key={name}
              {...shared(name)}
              label={label(name)}
              value={draft[name]}
              onChange={(value) => set(name, value)}
              maxDigits={9}
              // Somebody was told the number of each submission.
              disabled={saved !== undefined}
            />
          ))}
        </div>
      )}
      {uses('defaultValue') && (
        <FormField
          key={draft.type}
          element={{
            ...toElement({ ...draft, conditions: stored.conditions }, before, []),
            ...PLAIN,
            tag: 'default',
            title: label('defaultValue'),
          }}
          value={draft.defaultValue}
          onChange={(value) => set('defaultValue', value)}
        />
      )}

      <div className="mb-3 border-dividerBorder border-y py-2">
        {flag('required')}
        {flag('readOnly')}
        {flag('inSummary')}
        <SwitchField
          label={label('forAdmin')}
          value={draft.forAdmin}
          onChange={(value) => {
            // `forUser` is offered while `forAdmin` is on. Resetting it on each change keeps it
            // from staying true out of sight, and from coming back when the switch is turned on
            // again.
            set('forAdmin', value)
            set('forUser', false)
          }}
          testId="form-field-forAdmin"
        />
        {draft.forAdmin && flag('forUser')}
        {isNumber && flag('isMobileValidation', isOn(draft.mask), 'isPhoneNumber')}
        {isNumber && limit('minValidation', isOn(draft.regexValidation))}
        {isNumber && limit('maxValidation', isOn(draft.regexValidation))}
        {uses('regexValidation') && (
          <>
            <SwitchField
              label={label('hasRegex')}
              value={isOn(draft.regexValidation)}
              onChange={(value) => set('regexValidation', value ? '' : null)}
              disabled={hasLimits || isOn(draft.mask)}
            />
            {isOn(draft.regexValidation) && (
              <TextField
                {...shared('regexValidation')}
                label={label('regex')}
                isLatin
                value={draft.regexValidation ?? ''}
                onChange={(value) => set('regexValidation', value)}
                autoFocus
              />
            )}
          </>
        )}
        {flag('hideChar', isOn(draft.mask))}
        {uses('mask') && (
          <>
            <SwitchField
              label={label('hasMaskPattern')}
              value={isOn(draft.mask)}
              onChange={(value) => set('mask', value ? '' : null)}
              disabled={isOn(draft.regexValidation) || draft.hideChar || draft.isMobileValidation}
            />
            {isOn(draft.mask) && (
              <TextField
                {...shared('mask')}
                label={label('maskPattern')}
                hint={label('maskPatternHelperText')}
                isLatin
                value={draft.mask ?? ''}
                onChange={(value) => set('mask', value)}
                autoFocus
              />
            )}
          </>
        )}
        {limit('maxUserCount')}
        {limit('megabytes')}
        {limit('durationLimit')}
        {limit('maxFileCount')}
      </div>

      {uses('allowedTypes') &&
        (endings ? (
          <MultiSelect
            label={label('allowedTypes')}
            value={chosenEndings(draft.allowedTypes)}
            onChange={(value) => set('allowedTypes', value.join(','))}
            options={endings.map((ending) => ({ id: ending, label: ending }))}
          />
        ) : (
          textInput('allowedTypes', { isLatin: true, hint: label('allowedTypeHint'), placeholder: 'pdf,docx' })
        ))}
      {textInput('code', { isLatin: true })}
      {textInput('validationUrl', { type: 'url', placeholder: 'https://' })}
      {textInput('autoCompleteUrl', { type: 'url', placeholder: 'https://' })}
      {draft.autoCompleteUrl !== '' &&
        textInput('autoCompleteHeaders', {
          isLatin: true,
          lines: 2,
          placeholder: label('autoCompleteHeadersPlaceholder'),
          hint: label('autoCompleteHeadersHint'),
        })}
      {uses('conditions') && <FormulaEditor value={draft.conditions} onChange={(value) => set('conditions', value)} elements={others} />}
    </ModalFrame>
  )
}

/** A value that is only offered must not be asked for, and shows at once. */
const PLAIN = { required: false, readOnly: false, hint: undefined, displayConditions: undefined } as unknown as Partial<FormElement>

/**
 * One choice for two spellings of the same kind of file. It also ends up in the stored text, so
 * `chosenEndings` has to recognise it when reading.
 */
const JPEG = 'JPG/JPEG'

/** Photos and videos have their kinds of files; any other file is named by its author. */
function endingChoices(type: number): readonly string[] | null {
  // Types without an entry give null, which leads to the text input.
  const all = DEFAULT_ENDINGS[type]
  if (!all) return null
  if (type === T.VIDEO) return all
  // Both spellings are taken out and the joint choice is put in: PNG, JPG and JPEG become JPG/JPEG
  // and PNG. Sorting happens in place, but on the new array, so the shared defaults keep their
  // order.
  return [...all.filter((ending) => !/^JPE?G$/.test(ending)), JPEG].sort()
}

/**
 * Reads the stored text back into choices, the reverse of joining them with commas.
 */
function chosenEndings(text: string): string[] {
  // `linesOf` works on lines, so commas become line breaks first; the spaces that may follow a
  // comma are trimmed.
  const all = linesOf(text.replaceAll(',', '\n')).map((ending) => ending.trim())
  // Either spelling and the joint one count, in capitals or not.
  const others = all.filter((ending) => !/^(JPE?G|JPG\/JPEG)$/i.test(ending))
  // A shorter list shows that some spelling was taken out, and the joint choice is added once for
  // all of them: 'JPG,PNG,JPEG' gives PNG and JPG/JPEG, while 'PNG' stays as it is.
  return others.length < all.length ? [...others, JPEG] : others
}
