import { Api } from '../../api'
import { createValue, useStore } from '../state'
import { readStoredJson, writeStored } from '../storage/local'

/** Settings of the brand that the service changes while the program runs. */
export type BrandConfigs = Record<string, unknown>

const STORED = 'brandConfigs'

export const BrandConfigsStore = createValue(readStoredJson<BrandConfigs | null>(STORED, null))

export function setBrandConfigs(brandConfigs: BrandConfigs): void {
  writeStored(STORED, JSON.stringify(brandConfigs))
  BrandConfigsStore.set(brandConfigs)
}

export const useBrandConfigs = (): BrandConfigs | null => useStore(BrandConfigsStore)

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
