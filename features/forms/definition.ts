import { useMemo } from 'react'
import { Api, type JsGroup } from '../../api'
import { type Data, members, rows } from '../../app/features/fields'
import { amendSetting, type Whole } from '../../app/features/settings'
import { setting } from '../../app/peers/group'
import { type FormElement, isRecord, readElements, readJson, readList, withTexts } from '../../ui/elements/form/element'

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

const listOf = (key: string, read: (text: unknown) => readonly unknown[]): Whole<readonly Data[]> => ({
  key,
  field: rows('tag'),
  // Definitions are plain data, as they are stored.
  read: (stored) => read(stored) as readonly Data[],
  write: (list) => JSON.stringify(list),
})
const PAGES = listOf('meta-pages', readPages)
const ELEMENTS = listOf('meta-schema', readElements)

/** Does to the stored form what somebody has changed. Pages first: an element never names a page that isn't there. */
export async function saveDefinition(gid: number, from: FormDefinition, to: FormDefinition): Promise<void> {
  const data = (list: readonly unknown[]) => list as readonly Data[]
  await amendSetting(gid, PAGES, data(from.pages), data(to.pages))
  await amendSetting(gid, ELEMENTS, data(from.elements), data(to.elements))
}

export interface FormSettings {
  editableByUser: boolean
  deletableByUser: boolean
  /** Whether members see the discussion of a submission, and take part in it. */
  canReadTimeLine: boolean
  canWriteTimeLine: boolean
  oneSubmissionPerUser: boolean
  disabled: boolean
  validationUrl: string
  validationHeaders: Readonly<Record<string, string>> | undefined
  /** 0 for no limit. */
  submissionLimit: number
}

const KEYS = {
  editableByUser: 'editable_by_users',
  deletableByUser: 'deletable_by_users',
  canReadTimeLine: 'can_read_timeline',
  canWriteTimeLine: 'can_write_timeline',
  oneSubmissionPerUser: 'one_per_user',
  disabled: 'disabled',
  validationUrl: 'validation_url',
  validationHeaders: 'validation_headers',
  submissionLimit: 'submission_limit',
} as const satisfies Record<keyof FormSettings, string>

export function readSettings(text: unknown): FormSettings {
  const stored = readJson(text, {})
  const held = isRecord(stored) ? stored : {}
  const flag = (name: keyof FormSettings) => String(held[KEYS[name]]) === 'true'
  const headers = held[KEYS.validationHeaders]
  return {
    editableByUser: flag('editableByUser'),
    deletableByUser: flag('deletableByUser'),
    // Forms from before there was such a rule have none.
    canReadTimeLine: String(held[KEYS.canReadTimeLine]) !== 'false',
    canWriteTimeLine: String(held[KEYS.canWriteTimeLine]) !== 'false',
    oneSubmissionPerUser: flag('oneSubmissionPerUser'),
    disabled: flag('disabled'),
    validationUrl: typeof held[KEYS.validationUrl] === 'string' ? (held[KEYS.validationUrl] as string) : '',
    validationHeaders: isRecord(headers)
      ? Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, String(value)]))
      : undefined,
    submissionLimit: Math.max(0, Math.floor(Number(held[KEYS.submissionLimit] ?? 0)) || 0),
  }
}

export function useFormSettings(group: WithSettings): FormSettings {
  const text = setting(group, 'meta-settings')
  return useMemo(() => readSettings(text), [text])
}

/** The stored settings with some of them changed. What no screen shows stays. */
export function changeSettings(text: unknown, changes: Partial<FormSettings>): string {
  const stored = readJson(text, {})
  const changed = Object.entries(changes).map(([name, value]) => [KEYS[name as keyof FormSettings], value])
  return JSON.stringify({ ...(isRecord(stored) ? stored : {}), ...Object.fromEntries(changed) })
}

const SETTINGS: Whole<Data> = {
  key: 'meta-settings',
  field: members(),
  read(text) {
    const stored = readJson(text, {})
    return (isRecord(stored) ? stored : {}) as Data
  },
  write: (settings) => JSON.stringify(settings),
}

export function saveSettings(gid: number, changes: Partial<FormSettings>): Promise<void> {
  const stored = setting(Api.getGroup(gid), SETTINGS.key)
  return amendSetting(gid, SETTINGS, SETTINGS.read(stored), SETTINGS.read(changeSettings(stored, changes)))
}

/** How many submissions one member may send; 0 for any number. */
export const limitPerMember = ({ submissionLimit, oneSubmissionPerUser }: FormSettings): number =>
  oneSubmissionPerUser ? 1 : submissionLimit
