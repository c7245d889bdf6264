/** The program that a start page names; its name changes with every part. None: something else answered in its place, such as a portal. */
const programIn = (page: string): string | undefined => /data-program="([^"]+)"/.exec(page)?.[1]

const own = () => document.querySelector<HTMLElement>('[data-program]')?.dataset.program

/** The version that the server of the page has, where it isn't this one. */
export async function newerOnServer(): Promise<string | undefined> {
  try {
    const newest = programIn(await (await fetch('./', { cache: 'no-cache' })).text())
    return own() && newest !== own() ? newest : undefined
  } catch {
    return undefined // no network
  }
}

/** Whether loading the page anew brings another version. On a slow line that is the one that is kept, so it has to be here, too. */
export async function isNewerThere(): Promise<boolean> {
  const newest = await newerOnServer()
  if (!newest) return false
  const kept = navigator.serviceWorker?.controller && (await caches.match('./'))
  return !kept || programIn(await kept.text()) === newest
}

/** The newest version's worker may still be fetching it, and until it is done a slow line would bring back this one. */
export async function whenNewestIsHere(): Promise<void> {
  const registration = await navigator.serviceWorker?.getRegistration()
  await registration?.update().catch((error: unknown) => console.warn('The server of the page gave no answer', error))
  const next = registration?.installing
  const isOver = () => !next || ['activated', 'redundant'].includes(next.state)
  while (!isOver()) await new Promise((resolve) => next!.addEventListener('statechange', resolve, { once: true }))
  if (await isNewerThere()) return
  await makeRoom().catch((error: unknown) => console.warn('The server of the page does not have the newest version', error))
}

/** Two versions may be too much for the device: the worker gives up then, and would go on showing the old one. */
async function makeRoom(): Promise<void> {
  const page = await (await fetch('./', { cache: 'no-cache' })).text()
  if (!navigator.serviceWorker?.controller || !programIn(page) || programIn(page) === own()) return
  // Half a version would take away the one that still opens.
  for (const part of page.match(/assets\/[\w.-]+/g) ?? []) {
    const { ok, headers } = await fetch(part)
    if (!ok || headers.get('Content-Type')?.startsWith('text/html')) throw new Error(`${part} is missing`)
  }
  // One by one: a worker may hold the whole, and then nothing is freed.
  const files = await caches.open('files')
  await Promise.all((await files.keys()).map((file) => files.delete(file)))
}
