import { Api, type BindingHandle, type GroupTypeName, type JsDialog } from '../../api'
import { LISTS_EVERY, setShownList } from '../chat/dialogs'
import { newestEvery } from '../state'
import type { DialogCategory } from './sidebar'

let bound: { key: string; handle: BindingHandle } | null = null

/**
 * Fills the list of conversations: one category of all of them, or those inside a network or organisation. The list before it
 * ends; asking for the same one again changes nothing.
 */
export function bindDialogList(category: DialogCategory, parentId: string | null): void {
  const key = `${category} ${parentId}`
  if (bound?.key === key) return
  unbindDialogList()
  const isType = !['all', 'unread', 'chat'].includes(category)
  const type = isType ? (category as GroupTypeName) : null
  try {
    let isOver = false
    const show = newestEvery(LISTS_EVERY, (dialogs: readonly JsDialog[]) => {
      if (!isOver) setShownList(dialogs)
    })
    const handle = Api.bindDialogs(type, parentId, category === 'unread', category === 'chat', show)
    bound = {
      key,
      handle: {
        unbind() {
          isOver = true
          handle.unbind()
        },
      },
    }
  } catch (error) {
    if (category === 'all') throw error
    console.warn('The address names a list that there is not', error)
    bindDialogList('all', parentId)
  }
}

export function unbindDialogList(): void {
  bound?.handle.unbind()
  bound = null
}
