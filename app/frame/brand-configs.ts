import { Api } from '../../api'
import { AppStore, createSlice, useAppState } from '../state'
import { readStoredJson, writeStored } from '../storage/local'

/** Settings of the brand that the service changes while the program runs. */
export type BrandConfigs = Record<string, unknown>

const STORED = 'brandConfigs'

declare module '../state/app-store' {
  interface Slices {
    brandConfigs: { brandConfigs: BrandConfigs | null }
  }
  interface SliceActions {
    SET_CONFIGS: { brandConfigs: BrandConfigs }
  }
}

createSlice('brandConfigs', {
  initial: { brandConfigs: readStoredJson<BrandConfigs | null>(STORED, null) },
  reduce: (state, action) => (action.type === 'SET_CONFIGS' ? action.payload : state),
})

export function setBrandConfigs(brandConfigs: BrandConfigs): void {
  writeStored(STORED, JSON.stringify(brandConfigs))
  AppStore.dispatch({ type: 'SET_CONFIGS', payload: { brandConfigs } })
}

export const useBrandConfigs = (): BrandConfigs | null => useAppState((state) => state.brandConfigs.brandConfigs)

/** Asks the service, again after a failure: what was stored last serves until it answers. */
export async function loadBrandConfigs(retryAfter = 5000): Promise<void> {
  for (let wait = retryAfter; ; wait = Math.min(wait * 2, 300_000)) {
    try {
      return setBrandConfigs(await Api.getBrandConfigsRaw())
    } catch (error) {
      console.warn('The brand settings could not be loaded', error)
      await new Promise((done) => setTimeout(done, wait))
    }
  }
}
