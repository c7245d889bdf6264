import { createValue, equal } from './state'

/** Something the person should know, shown in passing above the page. */
export interface Notice {
  id: number
  textId: string
  values?: Record<string, string | number>
}

export const NoticeStore = createValue<readonly Notice[]>([])

let lastId = 0

/** Tells the person once; the same text isn't shown twice at a time. */
export function tell(textId: string, values?: Notice['values']): void {
  if (NoticeStore.getState().some((notice) => notice.textId === textId && equal(notice.values, values))) return
  NoticeStore.change((notices) => [...notices, { id: ++lastId, textId, ...(values && { values }) }])
}

/** What it said is over. */
export const untell = (textId: string): void => NoticeStore.change((notices) => notices.filter((notice) => notice.textId !== textId))

export const dismissNotice = (id: number): void => NoticeStore.change((notices) => notices.filter((notice) => notice.id !== id))
