/*
 * Shows a button that opens a list of checkboxes, one for each list of tasks. The component keeps
 * only whether it is open. Which lists are hidden belongs to the parent, which passes the set in
 * and gets a new one through `onChange`. While something is hidden, the button changes its colour.
 */
import { useState } from 'react'
import { Dialog, DialogTrigger } from 'react-aria-components/Dialog'
import { Popover } from 'react-aria-components/Popover'
import { useIntl } from 'react-intl'
import { capital, localizeDigits } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { CheckboxField } from '../../../ui/kit/components/fields/choices'
import { POPOVER } from '../../../ui/kit/components/fields/options'
import { useLayer } from '../../../ui/kit/hooks/layers'
import { ChevronDownIcon, FilterLinesIcon } from '../../../ui/kit/icons'
import { EmojiText } from '../../../ui/kit/text/EmojiText'

/** Which lists the chart shows the tasks of. One of them always stays. */
export function GanttListFilter({
  title,
  lists,
  hidden,
  onChange,
}: {
  title: string
  lists: readonly { id: string; title: string }[]
  /**
   * Ids of the lists that are off, so a list that is added later shows by itself.
   */
  hidden: ReadonlySet<string>
  onChange: (hidden: ReadonlySet<string>) => void
}) {
  const text = useIntl().formatMessage({ id: 'gantt.filterByList' })
  const [isOpen, setOpen] = useState(false)
  useLayer(isOpen, { close: () => setOpen(false), isPassing: true })
  // Counted from the lists at hand, so an id in `hidden` that belongs to none of them changes
  // neither the colour nor the lock. With one list left here, its checkbox is disabled, which
  // keeps the chart from being emptied.
  const shown = lists.filter(({ id }) => !hidden.has(id))
  return (
    <DialogTrigger isOpen={isOpen} onOpenChange={setOpen}>
      <Button
        color={shown.length < lists.length ? 'primary' : 'secondary'}
        disabled={lists.length === 0}
        rounded="0"
        truncateText
        className="h-12 w-full justify-start px-4 [&>span]:w-full"
        data-testid="gantt-filter"
      >
        <span className="flex items-center gap-2">
          <FilterLinesIcon className="w-5 shrink-0" />
          <span className="min-w-0 flex-1 truncate text-start">{capital(text)}</span>
          <ChevronDownIcon className="w-5 shrink-0 transition-transform [[aria-expanded=true]_&]:rotate-180" />
        </span>
      </Button>
      <Popover placement="bottom start" offset={4} className={POPOVER}>
        <Dialog aria-label={text} className="flex max-h-80 flex-col overflow-y-auto px-4 py-3 outline-none">
          <h3 className="mb-1 truncate font-medium text-typo-secondary text-xs">
            <EmojiText text={title} />
          </h3>
          {lists.map((list, index) => (
            <CheckboxField
              key={list.id}
              value={!hidden.has(list.id)}
              disabled={shown.length === 1 && shown[0] === list}
              onChange={(isShown) => {
                // Copied, because the set belongs to the parent: changing it in place would keep
                // its identity, and React would see no new state.
                const next = new Set(hidden)
                // The box says what is shown while the set says what is hidden, so ticking removes
                // the id.
                if (isShown) next.delete(list.id)
                else next.add(list.id)
                onChange(next)
              }}
            >
              <span className="min-w-0 truncate" dir="auto">
                <EmojiText text={list.title || localizeDigits(index + 1)} />
              </span>
            </CheckboxField>
          ))}
        </Dialog>
      </Popover>
    </DialogTrigger>
  )
}
