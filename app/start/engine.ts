import { Api, type CoreConfig, type LogHandler, type Operations } from '../../api'
import { APP_VERSION, getWhitebrandValues } from '../brand'
import { createStore } from '../state'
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
    forceLocale: getLanguage(),
    appVersion: APP_VERSION,
    appId,
    appName: getI18n().appName,
    brandName: 'tavrune',
    joinEndpoint,
  }
}

interface Facade {
  applyTavruneApiImplementations(config: CoreConfig, api: Operations): void | Promise<void>
}

// The engine is a unit of its own, fetched while the first screen is drawn.
const facade = import.meta.glob<Facade>('../../engine/facade/index.ts')

export type EngineState = 'starting' | 'ready' | 'failed'

/** Where the start of the engine stands. Until it is ready, the screens show what they know. */
export const EngineStore = createStore<EngineState, { type: EngineState }>({ initial: 'starting', reduce: (_, { type }) => type })

/** Loads and starts the engine. After a failure the person can ask for it again. */
export async function startEngine(): Promise<boolean> {
  EngineStore.dispatch({ type: 'starting' })
  try {
    await ownStorage()
    const [load] = Object.values(facade)
    if (!load) throw new Error('This build has no engine')
    await (await load()).applyTavruneApiImplementations(coreConfig(), Api)
    EngineStore.dispatch({ type: 'ready' })
    return true
  } catch (error) {
    console.error('The engine could not be started', error)
    EngineStore.dispatch({ type: 'failed' })
    return false
  }
}
