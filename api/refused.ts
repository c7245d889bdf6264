import { lasting } from './lasting'
import { pageStorage } from './page-storage'

// An own message that the service has refused is in its conversation's database alone: its writer may still want to copy it, or send it
// again. Where there are any stands here, so that nobody has to read all conversations for them.

const REFUSED = lasting('account', 'refused_')

/** `conversation` is its key, and the name of its database. */
export const hasRefused = (conversation: string): boolean => pageStorage.getItem(REFUSED + conversation) !== null

export function noteRefused(conversation: string): void {
  try {
    pageStorage.setItem(REFUSED + conversation, 'true')
  } catch (error) {
    console.warn('A refused message goes when the storage is emptied', error)
  }
}

export const forgetRefused = (conversation: string): void => pageStorage.removeItem(REFUSED + conversation)
