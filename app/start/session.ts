import { Api, type BindingHandle } from '../../api'
import { PUT_BACK } from '../../api/login'
import { LoginStore, noteLogin } from '../account/login'
import { loadPreferences } from '../account/preferences'
import { onEntityEvent } from '../bridge/events'
import { markPending } from '../bridge/pending'
import { onUpdate } from '../bridge/updates'
import { LISTS_EVERY, setConversations } from '../chat/dialogs'
import { resumeAttempts } from '../features/attempts'
import { resumeHeldFiles } from '../features/held-files'
import { resumeChanges } from '../features/items'
import { DialogsProgressStore } from '../history/dialogs-progress'
import { recallLoads } from '../history/load-status'
import { MessagesDB } from '../messages/database'
import { resumeRequests } from '../own-requests'
import { tellAtLength } from '../refusals'
import { newestEvery } from '../state'
import { followLanguage, formatText, tellChosenLanguage } from '../texts'

const RETRY_FROM = 1000
const RETRY_TO = 60_000

let handles: BindingHandle[] = []

/** The first answer to this lets the engine load histories, so it is asked until there is one. */
async function loadSessions(): Promise<void> {
  for (let wait = RETRY_FROM; ; wait = Math.min(wait * 2, RETRY_TO)) {
    try {
      await Api.loadSessions()
      return
    } catch (error) {
      console.warn('The service does not answer yet', error)
      await new Promise((done) => setTimeout(done, wait))
    }
  }
}

/** All that the person had seen since then has just gone from the screen. */
function tellPutBack(): void {
  if (Api.preferencesGetBool(PUT_BACK) !== 'true') return
  tellAtLength(formatText('service.putBack'))
  Api.preferencesPutString(PUT_BACK, null)
}

/** Connects the interface to a logged-in engine: from here on events, conversations and settings arrive. */
export function startSession(): void {
  if (handles.length > 0) return
  noteLogin()
  recallLoads()
  if (Api.preferencesGetBool('dialogs_history_loaded_1') === 'true') {
    DialogsProgressStore.set(100)
  }
  handles = [
    Api.bindEntityProcessor('all', null, onEntityEvent),
    Api.bindUpdateProcessor(onUpdate),
    Api.bindAllDialogs(newestEvery(LISTS_EVERY, setConversations)),
    Api.bindUser(Api.getUid(), ({ preferredLanguages }) => followLanguage(preferredLanguages[0]?.split('-')[0])),
  ]
  tellChosenLanguage((locale) => Api.editMyPreferredLanguages([locale])).catch((error) =>
    // The next start tries again.
    console.warn("The account doesn't know the chosen language yet", error),
  )
  markPending(Api.waitingDeletions(), 'delete')
  loadPreferences()
  tellPutBack()
  void loadSessions()
  resumeChanges()
  resumeAttempts()
  resumeHeldFiles()
  void resumeRequests((peer, rid) => MessagesDB(peer.key).drawAgain(rid))
}

/** Starts the session now or once somebody has logged in. */
export function followLogin(): void {
  const start = () => {
    if (LoginStore.getState()) startSession()
  }
  LoginStore.set(Api.isLoggedIn())
  LoginStore.subscribe(start)
  start()
}
