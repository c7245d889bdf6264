import { Api, type JsSession } from '../../../api'
import { createStore } from '../../../app/state'

export interface SessionState {
  sessions: readonly JsSession[]
  isLoading: boolean
  isFailed: boolean
}

/** The devices on which the account is logged in. */
export const SessionStore = createStore<SessionState, { type: 'SESSIONS'; fields: Partial<SessionState> }>({
  initial: { sessions: [], isLoading: false, isFailed: false },
  reduce: (state, { fields }) => ({ ...state, ...fields }),
})

const set = (fields: Partial<SessionState>) => SessionStore.dispatch({ type: 'SESSIONS', fields })

async function run(work: () => Promise<readonly JsSession[]>): Promise<void> {
  set({ isLoading: true, isFailed: false })
  try {
    set({ sessions: await work(), isLoading: false })
  } catch (error) {
    console.error('The sessions could not be loaded or ended', error)
    set({ isLoading: false, isFailed: true })
  }
}

export const loadSessions = (): Promise<void> => run(() => Api.loadSessions())

/** Ends one login, and shows what is left. A refusal changes nothing. */
export const terminateSession = (id: number): Promise<void> =>
  run(async () => {
    await Api.terminateSession(id)
    return Api.loadSessions()
  })

/** Ends every login but this one. */
export const terminateAllSessions = (): Promise<void> =>
  run(async () => {
    await Api.terminateAllSessions()
    return Api.loadSessions()
  })
