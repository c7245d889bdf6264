/*
 * Draws a row of tabs whose chosen one is kept by the caller. A press goes through `change`, which
 * looks inside the frame for an element that carries the `HALF` attribute. If there is one, the
 * caller isn't told, the old tab stays chosen and the focus goes to that element instead.
 */
import { type ComponentProps, type ReactNode, useRef } from 'react'
import { Tabs as BaseTabs, SelectionIndicator, Tab, TabList, TabPanel } from 'react-aria-components/Tabs'
import { cx } from './cx'
import { HALF } from './fields/PartsField'

export interface TabItem<Id extends string> {
  /**
   * Has to be unique in the row: it is the React key of tab and panel, and what `value` is matched
   * against.
   */
  id: Id
  label: ReactNode
  /** Read out in place of a label that is a picture. */
  name?: string
  /**
   * Left out, the item is a tab without a panel. Only `undefined` counts as left out; `null` still
   * makes an empty panel.
   */
  content?: ReactNode
  testId?: string
}

/** A row of tabs with a line that slides to the chosen one. Only its content is drawn. */
export function Tabs<Id extends string>({
  items,
  value,
  onChange,
  isFullWidth,
  className,
  panelClassName,
  'aria-label': label,
}: {
  items: readonly TabItem<Id>[]
  value: Id
  onChange: (id: Id) => void
  isFullWidth?: boolean
  className?: string
  panelClassName?: string
  'aria-label'?: string
}) {
  // Sits on the outermost element, so the search in `change` covers the panels here but no field
  // elsewhere on the page.
  const frame = useRef<HTMLDivElement>(null)
  const change = (id: Id) => {
    const half = frame.current?.querySelector<HTMLElement>(`[${HALF}]`)
    // Pressing the tab that is already chosen leaves no field behind, so it isn't held back.
    if (!half || id === value) return onChange(id)
    // Left and entered again, it says what is missing.
    half.blur()
    // Has to follow the blur: focusing an element that already has the focus fires no event.
    half.focus()
  }
  return (
    <BaseTabs
      ref={frame}
      selectedKey={value}
      onSelectionChange={(key) => change(key as Id)}
      className={cx('flex min-h-0 flex-col', className)}
    >
      <TabList
        aria-label={label}
        className={cx('no-scrollbar flex shrink-0 overflow-x-auto border-dividerBorder border-b', !isFullWidth && 'px-2')}
      >
        {items.map(({ id, label: text, name, content, testId }) => (
          <Tab
            key={id}
            id={id}
            aria-label={name}
            data-testid={testId}
            // It would name a panel that isn't there.
            {...(content === undefined && { render: (props) => <div {...(props as ComponentProps<'div'>)} aria-controls={undefined} /> })}
            className={cx(
              'relative flex h-11 shrink-0 cursor-pointer select-none items-center justify-center gap-2 px-4 text-center font-medium text-sm text-typo-secondary -outline-offset-2 transition-colors hover:text-typo-primary data-selected:text-primary data-focus-visible:bg-background-backgroundLight',
              isFullWidth && 'flex-1',
            )}
          >
            {text}
            <SelectionIndicator className="absolute inset-x-3 bottom-0 h-0.5 rounded-t-full bg-primary transition-[translate,width] duration-200" />
          </Tab>
        ))}
      </TabList>
      {items.map(({ id, content }) =>
        content === undefined ? null : (
          <TabPanel key={id} id={id} className={cx('min-h-0 flex-1 -outline-offset-2', panelClassName)}>
            {content}
          </TabPanel>
        ),
      )}
    </BaseTabs>
  )
}
