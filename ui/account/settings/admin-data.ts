import type { JsUser } from '../../../api'

interface AdminEntry {
  key: string
  value: string
}

/** What the organisation's administrators wrote about a user. They write it elsewhere, so anything may stand there. */
export function readAdminData(ext: JsUser['ext']): AdminEntry[] {
  const text = ext?.admin_data
  if (typeof text !== 'string') return []
  try {
    const entries: unknown = JSON.parse(text)
    if (!Array.isArray(entries)) return []
    return entries.flatMap((entry: Partial<AdminEntry> | null) =>
      entry?.key === undefined || entry.value === undefined ? [] : { key: String(entry.key), value: String(entry.value) },
    )
  } catch (error) {
    console.warn('The data of the administrators is unreadable', error)
    return []
  }
}
