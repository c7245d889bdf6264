const BEHIND = '[\\s.,:;?!…،؛؟)»"”’\']'

/**
 * Words between two stars or underscores. Signs inside a word, a number or a path, those with blanks behind them, as before the lines of a
 * list, and those around no letter mark nothing.
 */
const markedBy = (sign: '*' | '_'): RegExp =>
  new RegExp(
    `(?<![\\p{L}\\p{N}*_])[${sign}](?!${BEHIND}|[-/])(?=[^${sign}\\p{L}\\p{N}]*[\\p{L}\\p{N}])([^${sign}]+)(?<!\\s)[${sign}](?=${BEHIND}|$)`,
    'gu',
  )

export const BOLD = markedBy('*')
export const ITALIC = markedBy('_')
