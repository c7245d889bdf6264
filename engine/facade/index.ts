import { applyOperations, type CoreConfig } from '../../api'
import { logError } from '../runtime/log'
import { JsMessagesBind } from './messages-bind'
import { pageSurroundings } from './page'
import { KyrelApp } from './page-class'

export { createMessenger, type Messenger, type Surroundings } from './messenger'

/** What the page calls: from here on `Api` reaches the engine. */
export async function applyTavruneApiImplementations(config: CoreConfig): Promise<void> {
  const surroundings = pageSurroundings()
  await surroundings.prepare()
  new KyrelApp().init(config, surroundings)
  applyOperations(KyrelApp.getMessenger()!.operations)
}

export default applyTavruneApiImplementations

const page = globalThis as { actor?: object; jsAppLoaded?: () => unknown }
// For other programs on the page. What somebody has put there before stays.
page.actor = Object.assign(page.actor ?? {}, { KyrelApp, JsMessagesBind, ...page.actor })

// A page that loads the engine by itself waits for this call.
const { jsAppLoaded } = page
if (jsAppLoaded) {
  setTimeout(async () => {
    try {
      await jsAppLoaded()
    } catch (failure) {
      logError('Start', failure)
    }
  })
}
