import { newerOnServer } from '../../app/start/version'

declare global {
  interface Window {
    /** The page's first script brings it; false where the page was loaded anew just now. */
    loadAnew?(): boolean
  }
}

/** A part of the program could not be fetched, as each browser says it. */
export const isMissingPart = (error: unknown): boolean => /dynamically imported module|Importing a module/.test(String(error))

/** Firefox never asks again for a part that it could not fetch once, for as long as the page lives. It names the part. */
async function isGivenUp(error: unknown): Promise<boolean> {
  const part = /error loading dynamically imported module: (\S+)/.exec(String(error))?.[1]
  if (!part) return false
  const answer = await fetch(part, { method: 'HEAD', cache: 'no-store' }).catch(() => null)
  return answer?.ok === true
}

/**
 * Loads the page anew where only that brings a missing part: Firefox has given it up, or the server has another version by now. What is half
 * written and which dialogs are open outlives that.
 */
export async function reloadIfGivenUp(error: unknown): Promise<boolean> {
  if (!isMissingPart(error)) return false
  const isHelp = (await isGivenUp(error)) || (await newerOnServer()) !== undefined
  return isHelp && window.loadAnew?.() === true
}
