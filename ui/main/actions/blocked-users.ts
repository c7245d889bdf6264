import { Api, type JsUser } from '../../../api'
import { createValue } from '../../../app/state'

export interface BlockedUsersState {
  users: readonly JsUser[]
  isLoading: boolean
  isFailed: boolean
}

export const BlockedUsersStore = createValue<BlockedUsersState>({ users: [], isLoading: false, isFailed: false })

const set = (fields: Partial<BlockedUsersState>) => BlockedUsersStore.change((state) => ({ ...state, ...fields }))

export async function loadBlockedUsers(): Promise<void> {
  set({ isLoading: true, isFailed: false })
  try {
    set({ users: await Api.loadBlockedUsers(), isLoading: false })
  } catch (error) {
    console.error('The blocked users could not be loaded', error)
    set({ isLoading: false, isFailed: true })
  }
}

/** Whether it was done. */
async function change(work: Promise<void>): Promise<boolean> {
  try {
    await work
    return true
  } catch (error) {
    console.error('A user could not be blocked or unblocked', error)
    return false
  }
}

export async function blockUser(uid: number): Promise<boolean> {
  const isDone = await change(Api.blockUser(uid))
  if (isDone) await loadBlockedUsers()
  return isDone
}

/** The list follows only where it is shown. */
export async function unblockUser(uid: number, shouldReload = false): Promise<boolean> {
  const isDone = await change(Api.unblockUser(uid))
  if (isDone && shouldReload) await loadBlockedUsers()
  return isDone
}
