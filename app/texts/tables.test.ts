/*
 * Holds the language tables to the English one and to the ids that the source names. Messages are
 * parsed into syntax trees, from which argument names and tags are gathered and compared, and a
 * few plurals are formatted. The last test scans source folders, relative to the directory the
 * tests run in, and looks each id up in what setTexts has merged, so notices and brand texts count
 * too.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createIntl } from 'react-intl'
import { expect, test } from 'vitest'
import { getMessages, setTexts } from '.'
import ar from './ar.json'
import en from './en.json'
import fa from './fa.json'
import tr from './tr.json'

interface TextTable {
  locale: string
  messages: Record<string, string>
}

const tables: TextTable[] = [en, fa, ar, tr]
/** What a caller must supply for a text: its arguments and its tags. */
function askedValues(text: string, locale: string): { names: string[]; tags: string[] } {
  // A set, since an argument used twice is supplied once; tags keep their repeats, so one lost in
  // a single place still shows.
  const names = new Set<string>()
  const tags: string[] = []
  const walk = (node: unknown): void => {
    if (Array.isArray(node)) node.forEach(walk)
    if (typeof node !== 'object' || node === null || Array.isArray(node)) return
    const { type, value, children, options } = node as Record<string, unknown>
    // The parser leaves a self-closing tag such as "<br/>" inside the plain text, so it has to be
    // found there by pattern.
    if (type === 0) tags.push(...[...String(value).matchAll(/<\w+\s*\/?>/g)].map((tag) => tag[0]))
    else if (type === 8) tags.push(String(value))
    else if (typeof value === 'string') names.add(value)
    walk(children)
    for (const option of Object.values(options ?? {})) walk((option as { value: unknown }).value)
  }
  const intl = createIntl({ locale, onError: () => undefined })
  walk(intl.formatters.getMessageFormat(text, locale, undefined, {}).getAst())
  return { names: [...names].sort(), tags: tags.sort() }
}

test.each(tables)('the $locale table asks for the same values as the English one', (table) => {
  // The order of the ids must match too, not just the ids.
  expect(Object.keys(table.messages)).toEqual(Object.keys(en.messages))
  // Who speaks of a group hands over its kind by name and by code; not every language needs it in the same sentences.
  const isKind = (name: string) => name === 'type' || name === 'kind'
  const different = Object.entries(en.messages).filter(([id, english]) => {
    const [own, model] = [askedValues(table.messages[id] ?? '', table.locale), askedValues(english, 'en')]
    const asked = ({ names, tags }: typeof own) => JSON.stringify([names.filter((name) => !isKind(name)), tags])
    const hasKind = model.names.some(isKind) || id.startsWith('messageContentService.')
    // A table may leave the kind out, but may use it only where the English text does or the id
    // begins with "messageContentService.": elsewhere nothing shows that callers supply it.
    return asked(own) !== asked(model) || (own.names.some(isKind) && !hasKind)
  })
  expect(different.map(([id]) => id)).toEqual([])
})

test('numbers of members read naturally', () => {
  const members = ({ locale, messages }: TextTable, numMembers: number) =>
    createIntl({ locale, messages }).formatMessage({ id: 'members' }, { numMembers })
  expect([0, 1, 5].map((count) => members(en, count))).toEqual(['No members', '1 Member', '5 Members'])
  expect([0, 5].map((count) => members(fa, count))).toEqual(['بدون عضو', '۵ عضو'])
  // Arabic has a form of its own for two, and another for 11 to 99. For 11 just the noun is
  // checked, whatever digits precede it.
  expect([2, 11].map((count) => members(ar, count))).toEqual(['عضوان', expect.stringContaining('عضوًا')])
})

/** The message ids in the source; `modals.task.statuses.${status}` names all that begin so, and is given with its dot. A place in the tree stands for all below it. */
function idsInCode(): Set<string> {
  const spaces = new Set(Object.keys(en.messages).map((id) => id.split('.')[0]))
  const named = /(['"`])(\w+\.[\w.]*)(?:\1|(\$\{))/g
  const fileName = /\.(png|jpe?g|svg|webp|mp[34]|ogg|opus|wav|webm|csv|xlsx|pdf|json|[jt]sx?|css|html)$/
  const found = new Set<string>()
  for (const folder of ['app', 'ui', 'features', 'desktop'].filter((name) => existsSync(name))) {
    for (const file of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
      if (!/\.tsx?$/.test(file) || file.includes('.test.')) continue
      for (const [, , id = '', isStart] of readFileSync(join(folder, file), 'utf8').matchAll(named)) {
        if (!spaces.has(id.split('.')[0]) || fileName.test(id)) continue
        // A name cut off inside a word goes back to its last dot: "a.b.item${n}" is kept as
        // "a.b.".
        found.add(isStart ? id.slice(0, id.lastIndexOf('.') + 1) : id)
      }
    }
  }
  return found
}

test('every text that the code names is there, in each language', () => {
  const asked = [...idsInCode()]
  // Without this, a scan that finds nothing would pass the checks below.
  expect(asked).toContain('button.cancel')
  for (const language of ['fa', 'en', 'ar', 'tr'] as const) {
    setTexts({ en, fa, ar, tr }[language], language)
    const known = Object.keys(getMessages())
    const unknown = asked.filter((id) => !known.some((text) => text === id || text.startsWith(id.endsWith('.') ? id : `${id}.`)))
    expect(unknown, language).toEqual([])
  }
})
