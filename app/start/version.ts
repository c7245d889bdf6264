/** The program that a start page names; its name changes with every part. None: something else answered in its place, such as a portal. */
const programIn = (page: string): string | undefined => /data-program="([^"]+)"/.exec(page)?.[1]

const own = () => document.querySelector<HTMLElement>('[data-program]')?.dataset.program

/** What the server of the page has now, whatever is kept here. */
async function programOnServer(): Promise<string | undefined> {
  try {
    return programIn(await (await fetch('./', { cache: 'no-cache' })).text())
  } catch {
    return undefined // no network
  }
}

/** Whether loading the page anew brings another version. On a slow line that is the one that is kept, so it has to be here, too. */
export async function isNewerThere(): Promise<boolean> {
  const newest = await programOnServer()
  if (!newest || !own() || newest === own()) return false
  const kept = navigator.serviceWorker?.controller && (await caches.match('./'))
  return !kept || programIn(await kept.text()) === newest
}
