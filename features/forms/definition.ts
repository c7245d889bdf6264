import { useMemo } from 'react'
import { Api, type JsGroup } from '../../api'
import { formRules } from '../../api/group-rules'
import { type Field, latest, members, rows } from '../../app/features/fields'
import { amendSetting, type Change, named, type Whole } from '../../app/features/settings'
import { setting } from '../../app/peers/group'
import { equal } from '../../app/state/equal'
import { numberText } from '../../app/texts'
import { type FormElement, isRecord, readElements, readJson, readList, withTexts } from '../../ui/elements/form/element'
import { withNames } from './builder/design'

/** A page of a form; its elements name it by its tag. */
export interface FormPage {
  readonly tag: string
  readonly title?: string
  readonly validationUrl?: string
  readonly validationHeaders?: Readonly<Record<string, string>>
}

export interface FormDefinition {
  readonly elements: readonly FormElement[]
  /** None for a form that is one page. */
  readonly pages: readonly FormPage[]
}

export const readPages = (text: unknown): readonly FormPage[] =>
  readList(text).flatMap((page) =>
    isRecord(page) && page.tag !== undefined ? [{ ...withTexts(page, ['title', 'validationUrl']), tag: String(page.tag) } as FormPage] : [],
  )

/** An element whose page is gone stands on the first one, so that it can be filled in and taken away. */
export function readDefinition(schema: unknown, pageList: unknown): FormDefinition {
  const pages = readPages(pageList)
  const tags = new Set(pages.map(({ tag }) => tag))
  const elements = readElements(schema).map((element) =>
    pages.length > 0 && !tags.has(element.pageTag ?? '') ? { ...element, pageTag: pages[0]!.tag } : element,
  )
  return { elements, pages }
}

type WithSettings = Pick<JsGroup, 'ext'> | null | undefined

export function useDefinition(group: WithSettings): FormDefinition {
  const schema = setting(group, 'meta-schema')
  const pages = setting(group, 'meta-pages')
  return useMemo(() => readDefinition(schema, pages), [schema, pages])
}

// Definitions are plain data, as they are stored.
const listOf = <Row extends FormElement | FormPage>(columns = {}) => rows('tag', columns) as unknown as Field<readonly Row[]>
const PAGES: Whole<readonly FormPage[]> = {
  key: 'meta-pages',
  field: listOf(),
  read: readPages,
  write: (pages) => JSON.stringify(pages),
}
const ELEMENTS: Whole<readonly FormElement[]> = {
  key: 'meta-schema',
  field: listOf({ ext: members(), pageTag: latest, color: latest }),
  read: readElements,
  write: (elements) => JSON.stringify(elements),
  said: { options: (options: readonly string[]) => options.join('\n') },
}

/** How several administrators change one form. */
export const FORM = {
  field: members({ pages: PAGES.field, elements: ELEMENTS.field }) as unknown as Field<FormDefinition>,
  said: ELEMENTS.said!,
}

/** Does to the stored form what somebody has changed. Pages first: an element never names a page that isn't there. */
export async function saveDefinition(gid: number, changes: readonly Change<FormDefinition>[]): Promise<void> {
  await amendSetting(
    gid,
    PAGES,
    changes.map(({ from, to }) => ({ from: from.pages, to: to.pages })),
  )
  await amendSetting(
    gid,
    ELEMENTS,
    changes.map(({ from, to }) => ({ from: from.elements, to: to.elements })),
  )
  // Somebody may have renamed an option while another one made a condition with it.
  const now = readElements(setting(Api.getGroup(gid), ELEMENTS.key))
  const named = withNames(now, changes[0]?.from.elements ?? now)
  if (!equal(named, now)) await amendSetting(gid, ELEMENTS, [{ from: now, to: named }])
}

export interface FormSettings {
  editableByUser: boolean
  deletableByUser: boolean
  /** Whether members see the discussion of a submission, and take part in it. */
  canReadTimeLine: boolean
  canWriteTimeLine: boolean
  disabled: boolean
  validationUrl: string
  validationHeaders: Readonly<Record<string, string>> | undefined
  /** How many submissions one member may send; 0 for any number. */
  submissionLimit: number
}

const KEYS = {
  editableByUser: 'editable_by_users',
  deletableByUser: 'deletable_by_users',
  canReadTimeLine: 'can_read_timeline',
  canWriteTimeLine: 'can_write_timeline',
  disabled: 'disabled',
  validationUrl: 'validation_url',
  validationHeaders: 'validation_headers',
  submissionLimit: 'submission_limit',
} as const satisfies Record<keyof FormSettings, string>

export function readSettings(text: unknown): FormSettings {
  const stored = readJson(text, {})
  const held = isRecord(stored) ? stored : {}
  const rules = formRules(held)
  const headers = held[KEYS.validationHeaders]
  return {
    editableByUser: rules[KEYS.editableByUser],
    deletableByUser: rules[KEYS.deletableByUser],
    canReadTimeLine: rules[KEYS.canReadTimeLine],
    canWriteTimeLine: rules[KEYS.canWriteTimeLine],
    disabled: rules[KEYS.disabled],
    validationUrl: typeof held[KEYS.validationUrl] === 'string' ? (held[KEYS.validationUrl] as string) : '',
    validationHeaders: isRecord(headers)
      ? Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, String(value)]))
      : undefined,
    submissionLimit: rules.one_per_user ? 1 : Math.max(0, Math.floor(Number(held[KEYS.submissionLimit] ?? 0)) || 0),
  }
}

export function useFormSettings(group: WithSettings): FormSettings {
  const text = setting(group, 'meta-settings')
  return useMemo(() => readSettings(text), [text])
}

/** The stored settings with some of them changed. The others stay as they are: what isn't there can mean something else to other programs. */
export function changeSettings(text: unknown, changes: Partial<FormSettings>): string {
  const stored = readJson(text, {})
  const before = readSettings(text)
  const changed = Object.entries(changes).flatMap(([name, value]) => {
    const key = name as keyof FormSettings
    return equal(value, before[key]) ? [] : [[KEYS[key], value]]
  })
  // Other programs may have limited it to one by a rule of its own.
  const isLimitNew = changed.some(([key]) => key === KEYS.submissionLimit)
  const kept = { ...(isRecord(stored) ? stored : {}), ...(isLimitNew && { one_per_user: undefined }) }
  return JSON.stringify({ ...kept, ...Object.fromEntries(changed) })
}

const SETTINGS: Whole<FormSettings> = {
  key: 'meta-settings',
  field: members() as unknown as Field<FormSettings>,
  read: readSettings,
  write: (settings, stored) => changeSettings(stored, settings),
  said: { submissionLimit: named('modals.formSettings.submissionLimit', numberText) },
}

export const saveSettings = (gid: number, change: Change<FormSettings>): Promise<void> => amendSetting(gid, SETTINGS, [change])
