import { createStore } from './state'

/** Something the person should know, shown in passing above the page. */
export interface Notice {
  id: number
  textId: string
  values?: Record<string, string | number>
}

type NoticeAction = { type: 'TELL'; notice: Notice } | { type: 'DISMISS'; id: number }

export const NoticeStore = createStore<readonly Notice[], NoticeAction>({
  initial: [],
  reduce: (notices, action) => (action.type === 'DISMISS' ? notices.filter(({ id }) => id !== action.id) : [...notices, action.notice]),
})

let lastId = 0

/** Tells the person once; the same text isn't shown twice at a time. */
export function tell(textId: string, values?: Notice['values']): void {
  if (NoticeStore.getState().some((notice) => notice.textId === textId)) return
  NoticeStore.dispatch({ type: 'TELL', notice: { id: ++lastId, textId, ...(values && { values }) } })
}

export const dismissNotice = (id: number): void => NoticeStore.dispatch({ type: 'DISMISS', id })
