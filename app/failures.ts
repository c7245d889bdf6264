import { isOnline, Offline } from './account/online'
import { FileTooLarge } from './chat/upload'
import { tell } from './notices'

/** Why something wasn't done, as a text id. */
export const reasonOf = (error: unknown, otherwise = 'common.simpleError'): string =>
  error instanceof Offline ? 'common.offline' : error instanceof FileTooLarge ? 'file.tooLarge' : otherwise

/** For commands that nothing would show to be waiting, and that might surprise later. Without a connection the person is told. */
export function checkOnline(): boolean {
  if (isOnline()) return true
  tell('common.offline')
  return false
}

/** For the end of a command that no dialog waits for. */
export function tellFailure(error: unknown, otherwise?: string): void {
  if (!(error instanceof Offline)) console.error('Something was not done', error)
  tell(reasonOf(error, otherwise))
}
