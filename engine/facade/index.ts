import { applyOperations, type CoreConfig, type Operations } from '../../api'
import { logError } from '../runtime/log'
import { createMessenger, type Surroundings } from './messenger'
import { pageSurroundings } from './page'

export { createMessenger, type Messenger, type Surroundings } from './messenger'

/** Starts an engine and gives what it offers. Several may run in one process, each in surroundings of its own. */
export const startEngine = (config: CoreConfig, surroundings: Surroundings = pageSurroundings()): Operations =>
  createMessenger(config, surroundings).operations

/** What the page calls: from here on `Api` reaches the engine. */
export async function applyTavruneApiImplementations(config: CoreConfig): Promise<void> {
  const surroundings = pageSurroundings()
  await surroundings.finishWipe()
  applyOperations(startEngine(config, surroundings))
}

export default applyTavruneApiImplementations

// A page that loads the engine by itself waits for this call.
const { jsAppLoaded } = globalThis as { jsAppLoaded?: () => unknown }
if (jsAppLoaded) {
  setTimeout(async () => {
    try {
      await jsAppLoaded()
    } catch (failure) {
      logError('Start', failure)
    }
  })
}
