/*
 * Draws a search field whose text lives with the caller: typing, Escape and the clear button all
 * come back through `onChange`. React Aria's `SearchField` links the parts, and so the clear
 * button has no press handler of its own here.
 */
import type { Ref } from 'react'
import { Input, SearchField } from 'react-aria-components/SearchField'
import { capital } from '../../../app/texts'
import { CloseIcon, SearchIcon } from '../icons'
import { useKitTexts } from '../texts'
import { cx } from './cx'
import { IconButton } from './IconButton'
import { Spinner } from './Spinner'

/** The field that lists are searched with. Escape empties it. */
export function SearchBar({
  value,
  onChange,
  onClick,
  placeholder,
  isBusy,
  autoFocus,
  testId,
  className,
  ref,
}: {
  value: string
  onChange: (text: string) => void
  /** A press into the field. */
  onClick?: () => void
  placeholder?: string
  /**
   * Puts the spinner in the place of the magnifier; the field can still be typed in.
   */
  isBusy?: boolean
  autoFocus?: boolean
  testId?: string
  className?: string
  ref?: Ref<HTMLInputElement>
}) {
  const text = useKitTexts()
  // Serves as the placeholder and as the label that is read out.
  const hint = capital(placeholder ?? text('search'))
  // An empty field gets no `dir`, so its placeholder follows the direction of the page. Text
  // without a letter, such as "123", gets `page-side`, because digits give `auto` no direction to
  // go by.
  return (
    <SearchField
      aria-label={hint}
      value={value}
      onChange={onChange}
      autoFocus={autoFocus}
      className={cx(
        'flex h-10 min-w-0 items-center gap-2 rounded-full bg-background-backgroundLight ps-3 pe-1 transition-shadow focus-within:ring-2 focus-within:ring-primary forced-colors:border',
        className,
      )}
    >
      {isBusy ? <Spinner className="size-5 text-typo-secondary" /> : <SearchIcon color="secondary" className="w-5" />}
      <Input
        ref={ref}
        onClick={onClick}
        data-testid={testId}
        placeholder={hint}
        dir={value ? 'auto' : undefined}
        className={cx(
          'h-full min-w-0 flex-1 bg-transparent text-sm text-typo-primary pointer-coarse:text-base outline-none [&::-webkit-search-cancel-button]:hidden',
          !/\p{L}/u.test(value) && 'page-side',
        )}
      />
      {value && (
        <IconButton size="small" className="size-8" aria-label={text('clear')} tooltip={false}>
          <CloseIcon fontSize="small" />
        </IconButton>
      )}
    </SearchField>
  )
}
