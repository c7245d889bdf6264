import { type CSSProperties, Suspense, useEffect } from 'react'
import { useIntl } from 'react-intl'
import { openModal } from '../../../app/modals'
import { useCurrentUser } from '../../../app/peers/live'
import { capital, keptDay, localizeDigits } from '../../../app/texts'
import { MessageText } from '../../conversation/text/MessageText'
import { DateField } from '../../kit/components/fields/DateField'
import type { FieldProps } from '../../kit/components/fields/field'
import { MultiSelect, Select } from '../../kit/components/fields/Select'
import { TextField } from '../../kit/components/fields/TextField'
import { TimeField } from '../../kit/components/fields/TimeField'
import { SkeletonRows } from '../../kit/components/Skeleton'
import { lazyUnit } from '../../kit/lazy-unit'
import { EmojiText } from '../../kit/text/EmojiText'
import { blackOrWhiteText, stripAlpha } from '../../kit/theme/color'
import { CascadeField } from './CascadeField'
import { DivisionField } from './DivisionField'
import {
  type FieldValue,
  type FormElement,
  FormFieldType,
  identifierOf,
  isRecord,
  NO,
  readDay,
  readList,
  readMinutes,
  YES,
} from './element'
import { FilesField } from './FilesField'
import { Guide } from './media'
import { asAsked, offersNothing, problemOf } from './rules'
import { TableField } from './TableField'
import { NumberInput, TextInput } from './text-inputs'
import { UsersField } from './UsersField'

const LocationPicker = lazyUnit(() => import('./LocationPicker'))

export interface FormFieldProps {
  element: FormElement
  value: FieldValue
  onChange: (value: FieldValue) => void
  /** What somebody else finds wrong with the answer. It stands in place of the field's own findings. */
  error?: string | null | undefined
  /** On from the first try to send: the field says what is wrong. */
  showError?: boolean
  disabled?: boolean
  /** False for what was answered before, and needn't fit what the form asks for by now. */
  isAsked?: boolean
  autoFocus?: boolean
  /** A choice of several takes only one, such as a value to compare with. */
  forcedSingleSelect?: boolean
  submissionNumber?: number | string | null | undefined
  /** Told when a chain of choices lacks one that only the field knows of. */
  onLack?: (isLacking: boolean) => void
}

/** What the controls behind a field share. */
export type AnswerProps = FieldProps<FieldValue> & { element: FormElement }

/** One element of a form as something to fill in. It keeps no value of its own. */
export function FormField({
  element,
  value,
  onChange,
  error,
  showError,
  disabled,
  isAsked = true,
  autoFocus,
  forcedSingleSelect,
  submissionNumber,
  onLack,
}: FormFieldProps) {
  const intl = useIntl()
  const { type, title = '', hint, options = [], ext } = element
  const required = isAsked && element.required === true && !offersNothing(element)
  const problem = isAsked ? problemOf(element, value) : null
  const shared = {
    label: title,
    hint: hint && <Hint text={hint} />,
    error: error || (problem && intl.formatMessage({ id: problem.id }, localized(problem.values))),
    showError: showError || Boolean(error),
    required,
    disabled: disabled || element.readOnly === true,
    autoFocus,
    testId: `field-${element.tag}`,
  }
  const text = typeof value === 'string' ? value : ''
  const answer: AnswerProps = { ...shared, element, value, onChange }
  const T = FormFieldType

  const known = type as (typeof T)[keyof typeof T]
  switch (known) {
    case T.HEADER:
      return (
        <h3 className="border-dividerBorder border-t pt-5 pb-2 font-bold text-base text-typo-primary leading-7 first:border-t-0 first:pt-0">
          <bdi>
            <EmojiText text={title} />
          </bdi>
        </h3>
      )
    case T.NOTE:
      return (
        <div className="pb-5">
          <Note text={title} color={element.color} />
        </div>
      )
    case T.EDITTEXT_TEXT_SINGLELINE:
    case T.EDITTEXT_TEXT_MULTILINE:
      return (
        <TextInput
          {...shared}
          value={text}
          onChange={(typed) => onChange(asAsked(element, typed))}
          ext={ext}
          lines={type === T.EDITTEXT_TEXT_MULTILINE ? 4 : 1}
        />
      )
    case T.EDITTEXT_NUMBER:
      return <NumberInput {...shared} value={text} onChange={onChange} ext={ext} />
    case T.QRCODE:
      return <TextField {...shared} value={text} onChange={onChange} />
    case T.PICKER_DATE:
      return <DateField {...shared} value={readDay(value)} onChange={(time) => onChange(time === null ? '' : String(keptDay(time)))} />
    case T.PICKER_TIME:
      return <TimeField {...shared} value={readMinutes(value)} onChange={(time) => onChange(time === null ? '' : String(time))} />
    case T.PICKER_SINGLE:
    case T.PICKER_MULTI: {
      const held = Array.isArray(value) ? (value as string[]) : text ? [text] : []
      // The form may have changed since it was filled in: what it doesn't offer any more can still be seen, and taken away.
      const gone = held.filter((option) => !options?.includes(option))
      const choices = [
        ...[...new Set(options)].map((option) => ({ id: option, label: option })),
        ...gone.map((option) => ({ id: option, label: option, description: capital(intl.formatMessage({ id: 'form.optionGone' })) })),
      ]
      const emptyText = intl.formatMessage({ id: 'form.noOption' })
      if (type === T.PICKER_MULTI && !forcedSingleSelect) {
        return <MultiSelect {...shared} value={held} onChange={onChange} options={choices} emptyText={emptyText} />
      }
      // Where nothing has to be chosen, a choice can be taken back.
      const none =
        !required && text && !forcedSingleSelect
          ? [{ id: '', label: capital(intl.formatMessage({ id: 'form.yesNoTypes.notSelected' })) }]
          : []
      const chosen = text || null
      return (
        <Select
          {...shared}
          value={chosen}
          onChange={(next) => onChange(next || null)}
          options={[...none, ...choices]}
          emptyText={emptyText}
        />
      )
    }
    case T.SWITCH: {
      const answers = { '': 'notSelected', [YES]: 'yes', [NO]: 'no' }
      const choices = Object.entries(answers).map(([id, name]) => ({
        id,
        label: capital(intl.formatMessage({ id: `form.yesNoTypes.${name}` })),
      }))
      // In another program's own words.
      if (!(text in answers)) choices.push({ id: text, label: text })
      return <Select {...shared} value={text || null} onChange={(next) => onChange(next || null)} options={choices} />
    }
    case T.LOCATION:
      return (
        <Suspense fallback={<SkeletonRows count={3} />}>
          <LocationPicker {...answer} />
        </Suspense>
      )
    case T.FILE:
    case T.PHOTO:
    case T.VIDEO:
      return <FilesField {...answer} />
    case T.USER:
      return <UsersField {...answer} />
    case T.TABLE:
      return <TableField {...answer} />
    case T.COUNTRY_DIVISION:
      return <DivisionField {...answer} onLack={onLack} />
    case T.CASCADE:
      return <CascadeField {...answer} onLack={onLack} />
    case T.PHOTO_GUIDE:
    case T.VIDEO_GUIDE: {
      const isVideo = type === T.VIDEO_GUIDE
      return (
        <div className="pb-5">
          <Guide content={isVideo ? ext?.videoContent : ext?.photoContent} isVideo={isVideo} />
        </div>
      )
    }
    case T.USER_INFORMATION:
      return <UserInformation {...answer} isAsked={isAsked} />
    case T.IDENTIFIER: {
      // The service counts a submission once it has it.
      const identifier = identifierOf(element, submissionNumber)
      return (
        identifier && (
          <div className="pb-6 text-sm">
            <div className="font-medium text-typo-primary">{title}</div>
            <div className="text-typo-secondary tabular-nums">{localizeDigits(identifier)}</div>
          </div>
        )
      )
    }
    case T.COMPUTATION:
      return null
    default:
      // A form may come from a newer program. Each type that is known here is drawn.
      known satisfies never
      return null
  }
}

export const localized = (values: Record<string, string | number> | undefined) =>
  values &&
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, typeof value === 'number' ? localizeDigits(value) : value]))

const LONG_HINT = 100
const HINT_BEGINNING = 50

/** A long hint shows its beginning; the whole is one press away. */
export function Hint({ text }: { text: string }) {
  const intl = useIntl()
  const letters = [...text]
  if (letters.length <= LONG_HINT) return <bdi>{text}</bdi>
  return (
    <>
      <bdi>{letters.slice(0, HINT_BEGINNING).join('')}...</bdi>{' '}
      <button type="button" onClick={() => openModal('info', { text })} className="font-medium text-primary hover:underline">
        {intl.formatMessage({ id: 'form.more' })}
      </button>
    </>
  )
}

export function Note({ text, color: stored = '' }: { text: string; color?: string | undefined }) {
  const color = stripAlpha(stored)
  const isColor = /^#[0-9a-f]{3,6}$/i.test(color)
  if (!isColor) return <MessageText text={text} className="text-sm text-typo-secondary leading-6" />
  // No other colour can be read on every ground, so a line tells what is a link.
  const ink = blackOrWhiteText(color)
  const style = { backgroundColor: color, color: ink, '--link': ink } as CSSProperties
  return (
    <div className="rounded-lg px-4 py-3 text-sm leading-6 [&_a]:underline" style={style}>
      <MessageText text={text} />
    </div>
  )
}

/** Something that the organisation knows of its people. It is filled in by itself. */
function UserInformation({ element, value, onChange, label, testId, isAsked }: AnswerProps & { isAsked: boolean }) {
  const user = useCurrentUser()
  const known = ['admin_data', 'admin_sec_data'].flatMap((name) => readList(user?.ext?.[name]))
  const entry = known.find((one) => isRecord(one) && one.key === element.userExtKey)
  const found = isRecord(entry) && entry.value !== undefined && entry.value !== null ? String(entry.value) : null
  const report = isAsked && found !== null && found !== value ? found : null
  // biome-ignore lint/correctness/useExhaustiveDependencies: the answer follows what is known, not who listens
  useEffect(() => {
    if (report !== null) onChange(report)
  }, [report])
  return <TextField label={label} value={(isAsked && found) || String(value ?? '')} onChange={() => {}} disabled testId={testId} />
}
