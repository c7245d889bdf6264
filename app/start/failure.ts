/*
 * Puts a plain message and a button that reloads the page in place of whatever the app's element
 * held. It uses only DOM calls and inline styles, so it depends on no screen having been drawn.
 * Each text has English words to fall back on, because loading the texts may be the very step that
 * failed.
 */
import { formatText } from '../texts'

const text = (id: string, otherwise: string): string => {
  try {
    return formatText(id)
  } catch {
    return otherwise // the texts themselves are missing
  }
}

/** The page could not be drawn, so this one is made by hand: what happened, and a way to try again. */
export function showFailure(error: unknown, hintId = 'start.failedHint'): void {
  // The page shows only general words, so the error itself is found in the console alone.
  console.error('The page could not be started', error)
  document.querySelector('.splash-screen')?.remove()
  const page = document.createElement('main')
  // Screen readers announce an alert when it is inserted, without the focus moving there.
  page.setAttribute('role', 'alert')
  Object.assign(page.style, {
    minHeight: '100vh',
    display: 'grid',
    placeContent: 'center',
    justifyItems: 'center',
    gap: '1rem',
    padding: '1rem',
    textAlign: 'center',
  })
  const heading = document.createElement('h1')
  heading.textContent = text('start.failed', 'The app could not start')
  heading.style.fontSize = '1.25rem'
  const hint = document.createElement('p')
  hint.textContent = text(hintId, 'Check your connection and try again.')
  const retry = document.createElement('button')
  retry.textContent = text('start.retry', 'Try again')
  Object.assign(retry.style, {
    padding: '.6rem 1.6rem',
    border: '0',
    borderRadius: '999px',
    background: '#4f8ef5',
    color: '#fff',
    font: 'inherit',
    cursor: 'pointer',
  })
  retry.onclick = () => location.reload()
  page.append(heading, hint, retry)
  document.getElementById('tavrune-web-app')?.replaceChildren(page)
}
