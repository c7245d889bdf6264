import { type CSSProperties, useMemo } from 'react'
import { Typography, type TypographyProps } from '../components/Typography'
import { applyTextFilters, type TextFilterName } from './filters'

/** No name or notice is longer; others' programs may send an endless one, which would hold up the screen. */
const LONGEST = 8000

const USUAL: readonly TextFilterName[] = ['emoji', 'grouped_numbers']

/** A name or notice with its emoji as pictures. It takes the text as it came, and nothing in it can become markup. */
export function EmojiText({ text, filters = USUAL }: { text: string | null | undefined; filters?: readonly TextFilterName[] }) {
  // Callers write their list of filters in place; its names tell whether it changed.
  const names = filters.join(' ')
  return useMemo(() => applyTextFilters(beginning(text ?? ''), names.split(' ')), [text, names])
}

const beginning = (text: string) => (text.length > LONGEST ? `${text.slice(0, LONGEST)}…` : text)

/** A line of text whose emoji have a size of their own. */
export function EmojiTypography({
  text,
  emojiSize,
  style,
  ...rest
}: Omit<TypographyProps, 'children'> & { text: string; emojiSize?: string }) {
  const size = emojiSize && { '--emoji-width': emojiSize, '--emoji-height': emojiSize }
  return (
    <Typography variant="body1" {...rest} style={{ ...size, ...style } as CSSProperties}>
      <EmojiText text={text} />
    </Typography>
  )
}
