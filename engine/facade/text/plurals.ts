/**
 * Picks the grammatical form that a word takes beside a number, such as "1 member" and "12
 * members". Languages with the same grammar share a row of codes and one rule; the rows are spread
 * once into a map from code to rule, and pluralCategory looks a language up there and runs its
 * rule on the count. The rules are written for whole counts from zero up.
 */
export type PluralCategory = 'zero' | 'one' | 'two' | 'few' | 'many' | 'other'
type Rule = (count: number) => PluralCategory

const within = (value: number, from: number, to: number) => value >= from && value <= to

/**
 * The last digit decides, except from 11 to 14: 21 gives 'one' and 22 'few', but 11 and 12 give
 * 'many'.
 */
const slavic: Rule = (n) => {
  const teen = within(n % 100, 11, 14)
  if (n % 10 === 1 && !teen) return 'one'
  if (within(n % 10, 2, 4) && !teen) return 'few'
  return 'many'
}
/**
 * The count is the index into the list, so 3 gives 'few' and 6 'many'. From 7 on nothing is found,
 * and 'other' steps in.
 */
const celtic: Rule = (n) => (['zero', 'one', 'two', 'few', 'other', 'other', 'many'] as const)[n] ?? 'other'

const languagesOf: readonly (readonly [languages: string, rule: Rule])[] = [
  [
    'af bem bg bn brx ca chr da de el en eo es et eu fi fo fur fy gl gsw gu ha he is it iw ku lb ml mn mr nah nb ne nl nn no om or pa pap ps pt rm so sq sv sw ta te tk ur zu',
    (n) => (n === 1 ? 'one' : 'other'),
  ],
  ['ff fr kab lag', (n) => (n === 0 || n === 1 ? 'one' : 'other')],
  ['ak am bh fil guw hi ln mg nso ti tl wa', (n) => (n === 0 || n === 1 ? 'one' : 'other')],
  ['ga se sma smi smj smn sms', (n) => (n === 1 ? 'one' : n === 2 ? 'two' : 'other')],
  ['be bs hr ru sh sr uk', slavic],
  ['cs sk', (n) => (n === 1 ? 'one' : within(n, 2, 4) ? 'few' : 'other')],
  ['pl', (n) => (n === 1 ? 'one' : within(n % 10, 2, 4) && !within(n % 100, 12, 14) ? 'few' : 'other')],
  ['lv', (n) => (n === 0 ? 'zero' : n % 10 === 1 && n % 100 !== 11 ? 'one' : 'other')],
  ['lt', (n) => (within(n % 100, 11, 19) ? 'other' : n % 10 === 1 ? 'one' : n % 10 >= 2 ? 'few' : 'other')],
  ['mo ro', (n) => (n === 1 ? 'one' : n === 0 || within(n % 100, 1, 19) ? 'few' : 'other')],
  ['sl', (n) => (['other', 'one', 'two', 'few', 'few'] as const)[n % 100] ?? 'other'],
  ['mk', (n) => (n % 10 === 1 && n !== 11 ? 'one' : 'other')],
  ['mt', (n) => (n === 1 ? 'one' : n === 0 || within(n % 100, 2, 10) ? 'few' : within(n % 100, 11, 19) ? 'many' : 'other')],
  ['shi', (n) => (n <= 1 ? 'one' : n <= 10 ? 'few' : 'other')],
  ['br cy', celtic],
  ['ar', (n) => (['zero', 'one', 'two'] as const)[n] ?? (within(n % 100, 3, 10) ? 'few' : n % 100 >= 11 ? 'many' : 'other')],
  ['az bm bo dz fa hu id ig ja jv ka kde kea km kn ko ms my ses sg th to tr vi wo yo zh', () => 'other'],
]
/**
 * Codes are split at single spaces and have to be in lower case, as the lookup lowers its
 * argument. Were a code in two rows, the later row would win.
 */
const rules = new Map(languagesOf.flatMap(([languages, rule]) => languages.split(' ').map((language) => [language, rule] as const)))

/** Which form a text takes beside a whole count; undefined for languages that aren't known. */
export const pluralCategory = (language: string, count: number): PluralCategory | undefined => rules.get(language.toLowerCase())?.(count)
