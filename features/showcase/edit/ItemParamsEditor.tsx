/*
 * Edits a list of key and value pairs that the parent owns. No state is kept here: each keystroke,
 * addition or deletion builds a new array and hands it to `onChange`. Repeated keys bring a
 * warning but do not hold back the change, and the check is exported for use elsewhere.
 */
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { DeleteIcon } from '../../../ui/kit/icons'
import type { Param } from '../use-item-action'

/**
 * Counts only pairs with both parts filled in, so half-typed rows raise no alarm. a=1 with a=2
 * gives two keys but a set of one, hence true; a=1 with an empty a gives false. Keys are compared
 * exactly, including case and spaces.
 */
export const hasDuplicates = (params: readonly Param[]): boolean => {
  const keys = params.filter(({ key, value }) => key && value).map(({ key }) => key)
  return new Set(keys).size < keys.length
}

/** What a web channel is told when the item opens it. */
export function ItemParamsEditor({ value, onChange }: { value: readonly Param[]; onChange: (value: readonly Param[]) => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id: `modals.showcaseEditImageItem.${id}` })
  // An empty list still shows one blank row to type in. The parent does not hear of it until
  // something changes.
  const rows = value.length > 0 ? value : [{ key: '', value: '' }]
  const set = (index: number, fields: Partial<Param>) => onChange(rows.map((row, at) => (at === index ? { ...row, ...fields } : row)))
  return (
    <div className="flex flex-col gap-1">
      {rows.map((row, index) => (
        <div key={index} className="flex items-start gap-2">
          <TextField label={text('key')} value={row.key} onChange={(key) => set(index, { key })} isLatin className="flex-1" />
          <TextField label={text('value')} value={row.value} onChange={(next) => set(index, { value: next })} className="flex-1" />
          <IconButton
            className="mt-7"
            aria-label={intl.formatMessage({ id: 'common.delete' })}
            onPress={() => onChange(rows.filter((_, at) => at !== index))}
          >
            <DeleteIcon color="secondary" fontSize="small" />
          </IconButton>
        </div>
      ))}
      {hasDuplicates(rows) && (
        <p role="alert" className="text-error text-xs">
          {capital(text('paramsValidation'))}
        </p>
      )}
      <Button size="small" className="self-start" onPress={() => onChange([...rows, { key: '', value: '' }])}>
        {text('add')}
      </Button>
    </div>
  )
}
