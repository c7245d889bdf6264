/*
 * Picks an input for a text or number answer by the element's settings and hands each change on as
 * a string through onChange. TextInput tries the settings in a fixed order and ends with a plain
 * field. Two of its branches offer suggestions from the address in the settings, and both get them
 * through suggest: the combo box for one line, SuggestingArea for several.
 */
import { useEffect, useState } from 'react'
import { Api } from '../../../api'
import { latinDigits } from '../../../app/texts'
import { CodeField } from '../../kit/components/fields/CodeField'
import { ComboBox } from '../../kit/components/fields/ComboBox'
import type { FieldProps } from '../../kit/components/fields/field'
import { NumberField } from '../../kit/components/fields/NumberField'
import { TextField } from '../../kit/components/fields/TextField'
import type { FormElementExt } from './element'
import { applyMask } from './mask'
import { askAddress } from './request'

type Props = FieldProps<string> & { ext: FormElementExt | undefined }

const SUGGEST_FROM = 3

/** What the form's own address suggests for a text. */
async function suggest({ autoCompleteUrl = '', autoCompleteHeaders }: FormElementExt, query: string): Promise<string[]> {
  // Shorter texts get an empty list without a request, so going back from "abc" to "ab" also
  // clears suggestions already shown.
  if (query.length < SUGGEST_FROM) return []
  const answer = await askAddress(autoCompleteUrl, { headers: autoCompleteHeaders, body: { user_id: Api.getUid(), query } })
  // An answer that is no list counts as no suggestions. Duplicates have to go, because the texts
  // serve as option ids and React keys.
  return Array.isArray(answer) ? [...new Set(answer.map(String))] : []
}

export function TextInput({ ext = {}, lines, ...props }: Props & { lines: number }) {
  if (ext.hideChar && lines === 1) return <TextField {...props} type="password" isLatin={false} autoComplete="off" />
  if (ext.autoCompleteUrl && lines > 1) return <SuggestingArea {...props} ext={ext} lines={lines} />
  // Comes before the mask, so an element with both settings gets suggestions and no mask.
  if (ext.autoCompleteUrl)
    return <ComboBox {...props} suggest={async (text) => (await suggest(ext, text)).map((label) => ({ id: label, label }))} />
  // A mask "##-##" shows "__-__" while empty. Text that got shorter is passed on unmasked,
  // otherwise the mask could put back a character just deleted.
  const { mask } = ext
  if (mask && lines === 1)
    return (
      <TextField
        {...props}
        isLatin
        placeholder={mask.replace(/\\(.)/g, '$1').replace(/#/g, '_')}
        onChange={(typed) => props.onChange(typed.length < props.value.length ? typed : applyMask(mask, typed))}
      />
    )
  return <TextField {...props} lines={lines} />
}

/** Digits with one point, as text. Account numbers are longer than any amount. */
export function NumberInput({ ext = {}, ...props }: Props) {
  if (ext.hideChar)
    return <TextField {...props} type="password" onChange={(typed) => props.onChange(latinDigits(typed).replace('٫', '.'))} />
  if (ext.isMobileValidation) return <CodeField {...props} />
  return <NumberField {...props} groupBy={3} decimals={12} maxDigits={60} />
}

/** A text of several lines, with what fits to it below. */
function SuggestingArea({ ext, lines, ...props }: Props & { ext: FormElementExt; lines: number }) {
  const [found, setFound] = useState<readonly string[]>([])
  const { value } = props
  // biome-ignore lint/correctness/useExhaustiveDependencies: only typing asks
  useEffect(() => {
    let isCurrent = true
    // Each new value restarts the 250 ms wait, so quick typing sends one request. A prefilled text
    // asks too, after the first draw.
    const timer = setTimeout(() => {
      suggest(ext, value).then(
        (texts) => isCurrent && setFound(texts.filter((text) => text !== value)),
        (error) => console.warn('No suggestions', error),
      )
    }, 250)
    // Clearing the timer stops a request not yet sent; the flag drops the answer to one already
    // under way, which could otherwise replace newer suggestions.
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [value])
  return (
    <div>
      <TextField {...props} lines={lines} />
      {found.length > 0 && (
        <ul className="-mt-1 mb-3 flex flex-wrap gap-1.5">
          {found.slice(0, 8).map((text) => (
            <li key={text} className="max-w-full">
              <button
                type="button"
                onClick={() => props.onChange(text)}
                className="max-w-full truncate rounded-full bg-background-backgroundLight px-3 py-1.5 text-sm text-typo-primary hover:bg-background-backgroundDark"
              >
                {text}
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
