/*
 * Lists the account's sessions and ends one or all others by request; nothing is kept here, so a
 * list loaded earlier must be loaded again after a session was ended.
 */
import { type AuthSession, GetAuthSessions, TerminateAllSessions, TerminateSession } from '../../schema'
import { AT_ONCE_MS, CoreModule } from '../container/core-module'

/** Where else the account is logged in. */
export class SecurityModule extends CoreModule {
  async loadSessions(): Promise<readonly AuthSession[]> {
    return (await this.request(GetAuthSessions({}))).sessions
  }
  async terminateSession(id: number): Promise<void> {
    await this.request(TerminateSession({ id }), AT_ONCE_MS)
  }
  /** All but this one. */
  async terminateAllSessions(): Promise<void> {
    await this.request(TerminateAllSessions({}), AT_ONCE_MS)
  }
}
