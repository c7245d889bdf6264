import standard from 'emoji-regex'

/*
 * The standard expression takes signs such as "©" or "🅰" for emoji even when nothing asks for the picture, and texts that ask
 * for the plain sign as well. Here the first count only with the selector for pictures, and the second never.
 */
const ONLY_WITH_SELECTOR = '(?:[\\u00A9\\u00AE\\u2122\\u265F]|\\uD83C[\\uDD70\\uDD71\\uDD7E\\uDD7F])(?!\\uFE0F)'
const PLAIN = '(?:[\\uD800-\\uDBFF][\\uDC00-\\uDFFF]|[^])\\uFE0E'

/** Every emoji of a text, and a selector that was left alone. */
export const EmojiRegex = new RegExp(`(?!${ONLY_WITH_SELECTOR})(?!${PLAIN})(?:${standard().source})|\\uFE0F`, 'g')

/** The text without selectors for pictures, unless it joins several signs: there they belong to the sequence. */
export const removeVS16s = (text: string): string => (text.includes('\u200D') ? text : text.replace(/\uFE0F/g, ''))
