import { apart } from '../../../api/direction'
import { logDebug } from '../../runtime/log'
import english from './AppText.json'
import arabic from './AppText_Ar.json'
import persian from './AppText_Fa.json'
import armenian from './AppText_Hy.json'
import turkish from './AppText_Tr.json'
import { pluralCategory } from './plurals'

type TextTree = { readonly [name: string]: string | TextTree }

/** The languages with texts of their own; all others read English. */
const resources = new Map<string, TextTree>([
  ['fa', persian],
  ['ar', arabic],
  ['hy', armenian],
  ['tr', turkish],
])

/** The engine's texts in one language, with English behind them. */
export interface I18n {
  /** The language whose digits, calendar and plurals the texts follow; not always that of their words. */
  readonly languageCode: string
  /** The text under a key, or under the first of its variants; null when nobody wrote one. */
  getText(key: string, variants?: readonly string[]): string | null
  getPluralText(key: string, count: number): string | null
}

/** `language` as a start-up names it: "fa", "fa-IR". */
export function createI18n(language: string): I18n {
  const resource = resources.get(language.slice(0, 2).toLowerCase())
  logDebug('I18nEngine', `Texts for "${language}": ${resource ? 'its own' : 'English'}`)
  const fallback = flatten(english)
  const texts = resource ? flatten(resource) : fallback
  const codeOf = (table: ReadonlyMap<string, string>) => table.get('language.code') ?? 'en'

  return {
    languageCode: codeOf(texts),
    getText(key, variants = []) {
      const keys = [key, ...variants.map((variant) => `${key}.${variant}`)]
      for (const table of [texts, fallback]) {
        for (const one of keys) {
          const text = table.get(one)
          if (text !== undefined) return text
        }
      }
      return null
    },
    getPluralText(key, count) {
      const formIn = (table: ReadonlyMap<string, string>) => table.get(`${key}.${pluralCategory(codeOf(table), count)}`)
      return texts.get(key) ?? formIn(texts) ?? formIn(fallback) ?? null
    },
  }
}

function flatten(tree: TextTree, prefix = '', into = new Map<string, string>()): Map<string, string> {
  for (const [name, value] of Object.entries(tree)) {
    if (typeof value === 'string') into.set(prefix + name, value)
    else flatten(value, `${prefix}${name}.`, into)
  }
  return into
}

/** Puts values in the place of their "{name}", all in one go, so that a value may itself hold braces. */
export const fill = (text: string, values: Readonly<Record<string, string | number>>): string =>
  text.replace(/\{(\w+)\}/g, (placeholder, name: string) => (Object.hasOwn(values, name) ? apart(String(values[name]), text) : placeholder))
