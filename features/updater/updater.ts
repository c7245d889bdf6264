/*
 * Finds newer versions of the program and sees them through to installation, in one of two ways.
 * On the desktop the service's manifest leads to a download by the host, whose messages then offer
 * or demand the install; three stored entries carry a finished download over a restart. In a
 * browser the page is compared with the one on its server, and the manifest can still demand a
 * mandatory update. startUpdater ties this together, and the function it returns must be called,
 * or the timer and the listeners stay.
 */
import { Api } from '../../api'
import { lasting } from '../../api/lasting'
import { replaceRoute } from '../../app/account/login'
import { APP_VERSION, getWhitebrandValues } from '../../app/brand'
import { isDesktop, onHost, platformCode, toHost } from '../../app/host'
import { type Modals, openModal } from '../../app/modals'
import { tell } from '../../app/notices'
import { isNewerThere } from '../../app/start/version'
import { formatText } from '../../app/texts'
import { showSnackBar } from '../../ui/kit/components/SnackBar'
import { demandUpdate } from '../../ui/start/ForceUpdatePage'

const CHECK_EVERY = 3_600_000

// What must outlive a start.
const CHANGES = lasting('device', 'upd_available_json')
const VERSION = lasting('device', 'downloaded_update_version')
const PATH = lasting('device', 'downloaded_update_save_path')
const FORCE = lasting('device', 'downloaded_update_force')

type Changes = Modals['changelog']['changes']

interface Manifest {
  version: string
  force: boolean
  changes: Changes
}

/** Undefined when nothing newer is offered, or nobody answers: the next check comes anyway. */
async function fetchManifest(): Promise<{ manifest: Manifest; json: string } | undefined> {
  const address = getWhitebrandValues().changesEndpoint(APP_VERSION, platformCode())
  console.info(`GET ${address}`)
  try {
    const response = await fetch(address)
    // A 204 counts as ok but has no body, and JSON.parse would throw on the empty text.
    if (!response.ok || response.status === 204) return undefined
    const json = await response.text()
    const { version, force, changes } = JSON.parse(json) as Partial<Manifest>
    if (typeof version !== 'string') return undefined
    // Fields of an unexpected kind fall back: a force of 1 or the text 'true' counts as false, and
    // changes that aren't a list become an empty one. The raw json goes along because the host is
    // sent the manifest as it came, including fields that Manifest doesn't name.
    return { json, manifest: { version, force: force === true, changes: Array.isArray(changes) ? changes : [] } }
  } catch (error) {
    console.info('The update check got no answer', error)
    return undefined
  }
}

/** Whether the page is the newest says its own server. The service's manifest is for the desktop program, and for what is mandatory. */
async function lookForFiles(): Promise<void> {
  const registration = await navigator.serviceWorker?.getRegistration()
  // A failure is caught here so that the comparison after it still runs.
  await registration?.update().catch((error: unknown) => console.info('The server of the page gave no answer', error))
  await offerNewer()
}

async function check(): Promise<void> {
  if (!isDesktop()) void lookForFiles()
  const found = await fetchManifest()
  if (!found) return
  const { manifest, json } = found
  // Kept for the start after the install, when lookBack shows them.
  Api.preferencesPutString(CHANGES, JSON.stringify(manifest.changes))
  if (isDesktop()) {
    // A mandatory update counts once it is here.
    if (manifest.version !== Api.preferencesGetString(VERSION)) toHost('download update', { json })
  } else if (manifest.force) demandUpdate()
}

function install(): void {
  if (isDesktop()) toHost('quit and install')
  else {
    replaceRoute('/im')
    location.reload()
  }
}

let withdrawOffer = () => {}

function offer(): void {
  withdrawOffer = showSnackBar({
    text: formatText('modal.update.newVersionAvailable'),
    action: { text: formatText('button.install'), run: install },
    duration: 0,
  })
}

async function offerNewer(): Promise<void> {
  if (await isNewerThere()) offer()
}

const demandOrOffer = (isForced: boolean) => (isForced ? demandUpdate() : offer())

/**
 * Null removes the three entries. A force of false is stored as null too, so it reads back the
 * same as one that was never set. CHANGES isn't touched.
 */
function remember(update: { version: string; path: string; force: boolean } | null): void {
  Api.preferencesPutString(VERSION, update?.version ?? null)
  Api.preferencesPutString(PATH, update?.path ?? null)
  Api.preferencesPutString(FORCE, update?.force ? 'true' : null)
}

/** An update was downloaded earlier: either it runs now, or it still waits to be installed. */
function lookBack(): void {
  const version = Api.preferencesGetString(VERSION)
  if (!version) return
  // With '99' stored and '98' running, the update still waits: the host is asked about its file,
  // and the answer arrives at 'ensure path finished'.
  if (version !== APP_VERSION) {
    toHost('ensure path', { path: Api.preferencesGetString(PATH) ?? '' })
    return
  }
  const changes = JSON.parse(Api.preferencesGetString(CHANGES) || '[]') as Changes
  if (changes.length > 0) openModal('changelog', { changes })
  Api.preferencesPutString(CHANGES, null)
  toHost('empty .update')
}

/** Looks for newer versions now and every hour; gives what ends it. */
export function startUpdater(): () => void {
  // Listening comes before lookBack, which may send 'ensure path' and needs someone to hear the
  // answer.
  const ends = isDesktop() ? followHost() : followPage()
  if (isDesktop()) lookBack()
  void check()
  const timer = setInterval(check, CHECK_EVERY)
  return () => {
    clearInterval(timer)
    withdrawOffer()
    for (const end of ends) end()
  }
}

const followHost = () => [
  onHost('download update finish', (update) => {
    remember(update)
    demandOrOffer(update.force)
  }),
  onHost('download update retry', () => void check()),
  onHost('install refused', () => {
    tell('modal.update.fetchedAgain')
    // Must come before the check: with the version still stored, the same version in the manifest
    // would count as fetched, and nothing would be downloaded.
    remember(null)
    void check()
  }),
  onHost('ensure path finished', ({ path, state }) => {
    if (path !== Api.preferencesGetString(PATH)) return
    if (state) demandOrOffer(Api.preferencesGetString(FORCE) === 'true')
    else remember(null)
  }),
]

/** In a browser a new version is offered once its worker has it whole and takes over. */
function followPage(): (() => void)[] {
  const worker = navigator.serviceWorker
  if (!worker) return []
  const onChange = () => void offerNewer()
  worker.addEventListener('controllerchange', onChange)
  return [() => worker.removeEventListener('controllerchange', onChange)]
}
