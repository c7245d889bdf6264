import { type CSSProperties, useMemo } from 'react'
import { asRead } from '../../../api/direction'
import { LONGEST_SHOWN_TEXT } from '../../../api/limits'
import { Typography, type TypographyProps } from '../components/Typography'
import { applyTextFilters, type TextFilterName } from './filters'

const USUAL: readonly TextFilterName[] = ['emoji', 'grouped_numbers']

/** A name or notice with its emoji as pictures. It takes the text as it came, and nothing in it can become markup. */
export function EmojiText({ text, filters = USUAL }: { text: string | null | undefined; filters?: readonly TextFilterName[] }) {
  // Callers write their list of filters in place; its names tell whether it changed.
  const names = filters.join(' ')
  return useMemo(() => applyTextFilters(asRead(beginning(text ?? '').replace(UNFAIR, '')), names.split(' ')), [text, names])
}

const WRITTEN: readonly TextFilterName[] = ['simple_markdown', ...USUAL]

/** What somebody wrote, in a line that shows its marks and has nothing to press. */
export const WrittenLine = ({ text }: { text: string }) => <EmojiText text={text} filters={WRITTEN} />

/** These turn letters around: "photo…gpj.exe" would read as "photoexe.jpg". And a pile of accents on one letter covers the lines above it. */
const UNFAIR = /[\u202d\u202e]|(?<=\p{M}{4})\p{M}+/gu

const beginning = (text: string) => (text.length > LONGEST_SHOWN_TEXT ? `${text.slice(0, LONGEST_SHOWN_TEXT)}…` : text)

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
