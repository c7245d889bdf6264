/*
 * Keeps the list of blocked users in a store and changes it by asking the server anew, never by
 * editing it locally. A failed load ends up in isFailed, whereas a refused block or unblock
 * rejects to the caller.
 */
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
    // On failure the catch branch leaves users alone, so the list loaded before stays visible.
    set({ users: await Api.loadBlockedUsers(), isLoading: false })
  } catch (error) {
    console.error('The blocked users could not be loaded', error)
    set({ isLoading: false, isFailed: true })
  }
}

export async function blockUser(uid: number): Promise<void> {
  await Api.blockUser(uid)
  // Reached only when the block succeeded.
  await loadBlockedUsers()
}

/** The list follows only where it is shown. */
export async function unblockUser(uid: number, shouldReload = false): Promise<void> {
  await Api.unblockUser(uid)
  if (shouldReload) await loadBlockedUsers()
}
