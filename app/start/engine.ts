import type { CoreConfig, LogHandler } from '../../api'
import { takeBackLost } from '../../api/second-copy'
import { isOnline } from '../account/online'
import { APP_VERSION, getWhitebrandValues } from '../brand'
import { tell } from '../notices'
import { createValue } from '../state'
import { getI18n, getLanguage } from '../texts'
import { ownStorage } from './tabs'

const logHandler: LogHandler = (tag, level, message) => {
  const line = `${tag}: ${message}`
  if (level === 'e') console.error(line)
  else if (level === 'w') console.warn(line)
  else if (level === 'i') console.info(line)
  else console.debug(line)
}

export function coreConfig(): CoreConfig {
  const { gateways, trustedKeys, appId, joinEndpoint } = getWhitebrandValues()
  return {
    gateways,
    endpoints: null,
    trustedKeys,
    logHandler,
    whenStored: async () => (await import('../bridge/events')).whenStored(),
    concernsMe: async (peer, rids) => (await import('../features/concerns')).concernsMe(peer, rids),
    onStorageFull: () => tell('storage.full'),
    forceLocale: getLanguage(),
    appVersion: APP_VERSION,
    appId,
    appName: getI18n().appName,
    brandName: 'tavrune',
    joinEndpoint,
  }
}

export type EngineState = 'starting' | 'ready' | 'failed'

/** Where the start of the engine stands. Until it is ready, the screens show what they know. */
export const EngineStore = createValue<EngineState>('starting')

/** With a connection it goes out at once. */
const tellUnsafe = (): void => {
  if (!isOnline()) tell('storage.unsent')
}

/** Loads and starts the engine. After a failure the person can ask for it again. */
export async function startEngine(): Promise<boolean> {
  EngineStore.set('starting')
  try {
    await ownStorage()
    // The engine is a unit of its own, fetched while the first screen is drawn.
    const [{ applyTavruneApiImplementations }] = await Promise.all([
      import('../../engine/facade'),
      takeBackLost(tellUnsafe, () => void window.loadAnew?.()),
    ])
    await applyTavruneApiImplementations(coreConfig())
    EngineStore.set('ready')
    return true
  } catch (error) {
    console.error('The engine could not be started', error)
    EngineStore.set('failed')
    return false
  }
}
