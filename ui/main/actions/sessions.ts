import { Api, type JsSession } from '../../../api'
import { createValue } from '../../../app/state'

export interface SessionState {
  sessions: readonly JsSession[]
  isLoading: boolean
  isFailed: boolean
}

/** The devices on which the account is logged in. */
export const SessionStore = createValue<SessionState>({ sessions: [], isLoading: false, isFailed: false })

const set = (fields: Partial<SessionState>) => SessionStore.change((state) => ({ ...state, ...fields }))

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
