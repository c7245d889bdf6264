import { tell } from './notices'

/** Puts a text onto the clipboard. Where the browser refuses, the person is told so, and nothing may say that it was copied. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch (error) {
    console.error('Nothing was copied', error)
    tell('common.simpleError')
    return false
  }
}
