/*
 * Holds the user's own sticker packs and keeps them in the preferences as well. The list is
 * requested from the service until that has succeeded once; later starts read the stored copy and
 * rely on updates. Updates that come before the first load are kept as functions and applied to
 * its result in order. Adding and removing only send a request, and the list changes when the
 * update arrives.
 */
import { decodeStickerPack, encodeStickerPack, makeStickerPack, type StickerPack } from '../../model/sticker'
import { growingPause } from '../../runtime/actors/backoff'
import { asError, logError, logWarning } from '../../runtime/log'
import { AddStickerCollection, LoadOwnStickers, LoadStickerCollection, RemoveStickerCollection, type StickerCollection } from '../../schema'
import { bytes, decode, encode, list, struct } from '../../schema/codec'
import { CoreModule } from '../container/core-module'
import type { Update } from '../container/update'
import { ValueModel } from '../values/value-model'

const TAG = 'Stickers'
const TRY_AGAIN_MS = 15_000
const LONGEST_MS = 600_000

const StoredPacks = struct('StickersState', { packs: list(bytes(1)) })

/** The user's sticker packs: loaded once, kept current by updates. */
export class StickersModule extends CoreModule {
  readonly packs = new ValueModel<readonly StickerPack[]>([])
  private isLoaded = false
  /** Changes told before the first load; what that brings may be older. */
  private early: ((packs: readonly StickerPack[]) => readonly StickerPack[])[] = []

  override run(): void {
    const { preferences } = this.modules
    // The flag is stored, so a later start does not ask the service again.
    this.isLoaded = preferences.getBool('stickers_loaded', false)
    if (!this.isLoaded) void this.load()
    else this.packs.change(this.read())
  }

  async loadPack(id: number, accessHash: bigint): Promise<StickerPack> {
    return makeStickerPack((await this.request(LoadStickerCollection({ id, accessHash }))).collection)
  }
  // The own packs change by the update that follows.
  async addPack(id: number, accessHash: bigint): Promise<void> {
    await this.request(AddStickerCollection({ id, accessHash }))
  }
  async removePack(id: number, accessHash: bigint): Promise<void> {
    await this.request(RemoveStickerCollection({ id, accessHash }))
  }

  override applyUpdate(update: Update): Promise<unknown> | null {
    // Replaces the whole list, whatever was in it.
    if (update.$ === 'OwnStickersChanged') this.change(() => update.collections.map(makeStickerPack))
    else if (update.$ === 'StickerCollectionsChanged') this.change((packs) => packs.map((pack) => newer(pack, update.collections)))
    else return null
    return Promise.resolve()
  }

  private change(how: (packs: readonly StickerPack[]) => readonly StickerPack[]): void {
    if (this.isLoaded) this.set(how(this.packs.get()))
    else this.early.push(how)
  }

  private set(packs: readonly StickerPack[]): void {
    this.packs.change(packs)
    this.modules.preferences.putBytes('stickers.data', encode(StoredPacks, StoredPacks({ packs: packs.map(encodeStickerPack) })))
  }

  private async load(failures = 0): Promise<void> {
    try {
      const { collections } = await this.request(LoadOwnStickers({}))
      // No await follows until `isLoaded` is set, so no update can slip in between. `early` is
      // emptied only after storing; if that throws, the changes are still there for the next
      // attempt.
      this.set(this.early.reduce((packs, how) => how(packs), collections.map(makeStickerPack) as readonly StickerPack[]))
      this.early = []
      this.isLoaded = true
      // Set after the packs are stored. The other way round, a failure between the two would leave
      // a flag without data, and no later start would load them.
      this.modules.preferences.putBool('stickers_loaded', true)
    } catch (failure) {
      logWarning(TAG, `The stickers did not load: ${asError(failure).message}`)
      this.modules.system.after(growingPause(TRY_AGAIN_MS, LONGEST_MS, failures), () => void this.load(failures + 1))
    }
  }

  private read(): StickerPack[] {
    try {
      const stored = this.modules.preferences.getBytes('stickers.data')
      // Nothing stored, or something that cannot be decoded, gives an empty list, so a start never
      // fails over stickers.
      return stored ? decode(StoredPacks, stored).packs.map(decodeStickerPack) : []
    } catch (failure) {
      logError(TAG, failure)
      return []
    }
  }
}

function newer(pack: StickerPack, collections: readonly StickerCollection[]): StickerPack {
  const found = collections.find(({ id }) => id === pack.id)
  return found ? makeStickerPack(found) : pack
}
