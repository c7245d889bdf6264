import type { ComponentProps } from 'react'

/** "1405 Dey 11, Friday", as browsers order it in Persian, becomes "Friday 11 Dey 1405". */
const inOrder = (date: string) => date.replace(/(\p{N}{4}) (\p{L}+) (\p{N}{1,2})[,،] ([\p{L}\p{M}\u200c ]+)/u, '$4 $3 $2 $1')

/** Draws the cell of a calendar, for its `render`. */
export function dayCell(props: ComponentProps<'div'>) {
  const name = props['aria-label']
  const named = { ...props, 'aria-label': name && inOrder(name) }
  return <div {...named} />
}
