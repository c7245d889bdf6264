import { useQuery } from '@tanstack/react-query'
import { getWhitebrandValues } from '../../../app/brand'
import { FormDB } from '../../../app/tables/forms'
import { type FormElement, isRecord } from './element'
import { useFormPlace } from './place'
import { askAddress } from './request'

/** One choice of a chain. Its children are those that name it as their parent. */
export interface CascadeRow {
  id: string | number
  name: string
}

export type CascadeProblem = 'VERSION_KEY_INVALID' | 'AXIOS_CALL_ERROR' | 'JSON_EMPTY' | 'JSON_INVALID'

class CascadeError extends Error {
  constructor(readonly problem: CascadeProblem) {
    super(problem)
  }
}

const FIRST_LEVEL = 'firstLevel'
const DAY = 86_400_000

/** The published list, by parent. */
export function groupRows(answer: unknown): Record<string, CascadeRow[]> {
  if (!Array.isArray(answer)) throw new CascadeError('JSON_INVALID')
  if (answer.length === 0) throw new CascadeError('JSON_EMPTY')
  const groups: Record<string, CascadeRow[]> = Object.create(null)
  for (const row of answer) {
    if (!isRecord(row) || (typeof row.id !== 'string' && typeof row.id !== 'number')) throw new CascadeError('JSON_INVALID')
    const parent = row.parent_id === undefined || row.parent_id === null ? FIRST_LEVEL : String(row.parent_id)
    ;(groups[parent] ??= []).push({ id: row.id, name: String(row.name ?? '') })
  }
  return groups
}

const reach = async (url: string, body?: unknown) => {
  try {
    return await askAddress(url, body === undefined ? {} : { body })
  } catch (error) {
    console.warn('A list of choices is out of reach', error)
    throw new CascadeError('AXIOS_CALL_ERROR')
  }
}

/**
 * The choices of a field. The service tells which version is published; only another one is downloaded. The version is kept
 * after its rows, so that a download that broke off is begun again.
 */
async function loadRows(gid: number, { tag, ext = {} }: FormElement): Promise<Record<string, CascadeRow[]>> {
  const db = FormDB(gid)
  const url = ext.fetchURL ?? ''
  const headers = await reach(`${getWhitebrandValues().consoleEndpoint}/openapi/v1/client/urlHeaders`, { url })
  const version = isRecord(headers) ? headers[ext.dataVersionHeaderKey ?? ''] : undefined
  if (version === undefined || version === null) throw new CascadeError('VERSION_KEY_INVALID')
  // Another address is another list, whatever its version is called.
  const versionKey = `${version} ${url}`
  const stored = await db.getCascadeById(tag)
  if (stored && (await db.getCascadeVersion(tag)) === versionKey) return stored as Record<string, CascadeRow[]>
  const rows = groupRows(await reach(url))
  await db.putCascade(tag, rows)
  await db.addOrUpdateCascadeVersion(tag, versionKey)
  return rows
}

export interface Cascade {
  /** The choices under one that was made; the first ones for null. */
  childrenOf(id: string | number | null): readonly CascadeRow[]
  all: readonly CascadeRow[]
  isLoading: boolean
  problem: CascadeProblem | null
}

export function useCascade(element: FormElement): Cascade {
  const gid = useFormPlace().peer?.id
  const { fetchURL, dataVersionHeaderKey } = element.ext ?? {}
  const shared = { enabled: gid !== undefined, retry: false, refetchOnWindowFocus: false, refetchOnReconnect: false } as const
  const stored = useQuery({
    queryKey: ['cascade-stored', gid, element.tag],
    queryFn: async () => (await FormDB(gid!).getCascadeById(element.tag)) ?? null,
    ...shared,
  })
  const loaded = useQuery({
    queryKey: ['cascade', gid, element.tag, fetchURL, dataVersionHeaderKey],
    queryFn: () => loadRows(gid!, element),
    staleTime: DAY,
    networkMode: 'online',
    ...shared,
  })
  const rows = (loaded.data ?? stored.data ?? {}) as Record<string, CascadeRow[]>
  return {
    childrenOf: (id) => rows[id === null ? FIRST_LEVEL : String(id)] ?? [],
    all: Object.values(rows).flat(),
    isLoading: loaded.isLoading && !stored.data,
    // What was stored before still serves when the address can't be reached now.
    problem: stored.data || !loaded.error ? null : loaded.error instanceof CascadeError ? loaded.error.problem : 'JSON_INVALID',
  }
}
