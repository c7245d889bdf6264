/*
 * Serves settings and small lists: integration tokens of groups, sticker packs, parameters, the
 * collections that forms offer, and signed visitor data for web channels. Changes of stickers and
 * parameters are written first and then announced to the user's devices. Brand settings and push
 * registrations are bound with onVisit, the others with on, which supplies the user in context.me.
 */
import { createHmac, randomBytes } from 'node:crypto'
import { Int, IntegrationToken, Seq } from '../../engine/schema/answers'
import { decode } from '../../engine/schema/codec'
import * as rpc from '../../engine/schema/settings'
import { CollectionData, type OutPeer, Parameter, StickerCollection } from '../../engine/schema/structs'
import { OwnStickersChanged, ParameterChanged } from '../../engine/schema/updates'
import { own, tellMe } from '../changes'
import { ledGroup, ownGroup } from '../groups'
import { on, onVisit } from '../handlers'
import { displayName, findUser, readMap } from '../people'
import { OCCASIONS } from '../seed/occasions'
import { type Context, randomToken, refuse } from '../service'

/**
 * Push registrations and device reports are accepted through this, but nothing of them is kept.
 */
const nothing = () => {}

/**
 * Reads the token, or makes a new one when isNew is set. Reading goes through ownGroup and renewal
 * through ledGroup.
 */
function integration(context: Context, peer: OutPeer, isNew: boolean) {
  const groupPeer = { $: 'GroupOutPeer' as const, groupId: peer.id, accessHash: peer.accessHash }
  // Interfaces ask for it whenever a group is opened; only those who lead it get more than an empty text.
  const { group, member } = isNew ? ledGroup(context, groupPeer) : ownGroup(context, groupPeer)
  if (!member.is_admin) return IntegrationToken({ token: '', url: '' })
  // A group has one token. Renewal overwrites it, so addresses built with the former one no longer
  // match what the group holds.
  const token = isNew ? randomToken() : group.integration
  if (isNew) context.store.run('UPDATE groups SET integration = ? WHERE id = ?', token, group.id)
  return IntegrationToken({ token, url: `${context.service.address()}/hooks/${token}` })
}

// ---- Stickers ---------------------------------------------------------------------------------------------------------

const ownStickers = ({ store, me }: Context): StickerCollection[] =>
  store
    .all<{ pack: Uint8Array }>(
      'SELECT stickers.pack FROM own_stickers JOIN stickers ON stickers.id = own_stickers.pack WHERE user = ? ORDER BY place',
      me,
    )
    .map((row) => decode(StickerCollection, row.pack))

/**
 * Id and hash must both fit, and a wrong hash gets the same refusal as an unknown id.
 */
const packOf = ({ store }: Context, id: number, hash: bigint): StickerCollection => {
  const row = store.get<{ pack: Uint8Array }>('SELECT pack FROM stickers WHERE id = ? AND hash = ?', id, hash)
  return row ? decode(StickerCollection, row.pack) : refuse('STICKERS_NOT_FOUND')
}

function changeStickers(context: Context, request: { id: number; accessHash: bigint }, isWanted: boolean): void {
  // Runs for removal as well, so taking a pack away needs its right hash, too.
  const { id } = packOf(context, request.id, request.accessHash)
  const { store, me } = context
  // A new pack goes to the end: after places 1, 2 and 5 it gets 6. With no packs yet max() is
  // null, coalesce makes it 0, and the place is 1; the aggregate yields a row even then, so the
  // insert still happens.
  if (isWanted) {
    store.run(
      'INSERT OR IGNORE INTO own_stickers (user, pack, place) SELECT ?1, ?2, coalesce(max(place), 0) + 1 FROM own_stickers WHERE user = ?1',
      me,
      id,
    )
  } else store.run('DELETE FROM own_stickers WHERE user = ? AND pack = ?', me, id)
  // Sends the whole list in its order, read after the write, so devices can replace theirs instead
  // of working out the difference.
  tellMe(context, OwnStickersChanged({ collections: ownStickers(context) }))
}

// ---- Lists that forms offer ---------------------------------------------------------------------------------------------

/** Countries with their provinces, townships and so on. */
const DIVISIONS = 1
/** The days of the year that have a name. */
const CALENDAR = 2

/**
 * Divisions form a tree through parent, which is null where there is nothing above; the answer
 * then leaves parentId out.
 */
interface DivisionRow {
  id: number
  level: number
  parent: number | null
  value: string
}

const collection = on(rpc.LoadCollectionData, ({ store }, request) => {
  // A limit of 50,000 becomes 10,000 and one of -5 becomes 0. The lower bound matters because
  // SQLite takes a negative LIMIT as no limit.
  const limit = Math.min(Math.max(request.limit, 0), 10_000)
  if (request.type === CALENDAR) {
    // Ids are places in OCCASIONS, counted from 1. Inserting or reordering entries there shifts
    // the ids, and with them the pages of a client that is halfway through.
    const days = OCCASIONS.map(([month, day, persianDescription, isHoliday = false], index) =>
      CollectionData({ id: index + 1, value: JSON.stringify({ calendarType: 'persian', month, day, persianDescription, isHoliday }) }),
    )
    // Pages follow the last id seen: afterId 40 with limit 20 gives ids 41 to 60, as far as they
    // exist.
    return rpc.LoadCollectionData.answer({ items: days.filter(({ id }) => id > request.afterId).slice(0, limit) })
  }
  // An unknown type gets an empty list and no refusal.
  const rows =
    request.type === DIVISIONS
      ? store.all<DivisionRow>('SELECT * FROM divisions WHERE id > ? ORDER BY id LIMIT ?', request.afterId, limit)
      : []
  return rpc.LoadCollectionData.answer({
    items: rows.map((row) => CollectionData({ id: row.id, value: row.value, parentId: row.parent ?? undefined, type: row.level })),
  })
})

/** What a web channel's page learns of its visitor, signed with the secret that the group shares with that page. */
const pageData = on(rpc.GetData, (context, request) => {
  const { group } = ownGroup(context, request.groupPeer)
  // Takes the first entry whose key contains "secret", in any case of letters.
  const secret = readMap(group.ext)?.items.find((item) => /secret/i.test(item.key))?.value
  const user = findUser(context.service, context.me)!
  // Kept as finished text because the signature covers exactly these characters. It travels as a
  // string inside the outer JSON, so the page can check it before parsing. The time and the random
  // part make repeated answers differ.
  const data = JSON.stringify({
    id: user.id,
    name: displayName(user),
    nick: user.nick,
    date: context.service.now(),
    once: randomBytes(8).toString('hex'),
  })
  // Only a text value can serve as the key; without one the data goes out unsigned.
  const signature = secret?.$ === 'StringValue' ? createHmac('sha256', secret.text).update(data).digest('hex') : ''
  return rpc.GetData.answer({ data: JSON.stringify({ data, signature }) })
})

export const settingsMethods = [
  // Asked before anybody is logged in.
  onVisit(rpc.GetBrandConfigs, ({ service }) => rpc.GetBrandConfigs.answer({ jsConfig: service.settings.brand })),
  ...[
    rpc.RegisterGooglePush,
    rpc.RegisterApplePush,
    rpc.RegisterApplePushKit,
    rpc.RegisterActorPush,
    rpc.RegisterApplePushToken,
    rpc.UnregisterGooglePush,
    rpc.UnregisterApplePush,
    rpc.UnregisterApplePushKit,
    rpc.UnregisterApplePushToken,
    rpc.UnregisterActorPush,
    rpc.NotifyAboutAppInfo,
    rpc.NotifyAboutDeviceInfo,
  ].map((type) => onVisit(type, nothing)),
  on(rpc.GetParameters, ({ store, me }) =>
    rpc.GetParameters.answer({
      parameters: store
        .all<{ key: string; value: string }>('SELECT key, value FROM parameters WHERE user = ?', me)
        .map((row) => Parameter(row)),
    }),
  ),
  on(rpc.EditParameter, (context, { key, value }) => {
    // A missing value deletes the parameter, while an empty one is stored like any other.
    if (value === undefined) context.store.run('DELETE FROM parameters WHERE user = ? AND key = ?', context.me, key)
    else context.store.run('INSERT OR REPLACE INTO parameters (user, key, value) VALUES (?, ?, ?)', context.me, key, value)
    // The update carries an undefined value after a deletion, which is how other devices learn of
    // it.
    return Seq(own(context, ParameterChanged({ key, value })))
  }),
  on(rpc.GetIntegrationToken, (context, request) => integration(context, request.groupPeer, false)),
  on(rpc.RevokeIntegrationToken, (context, request) => integration(context, request.groupPeer, true)),
  on(rpc.LoadOwnStickers, (context) => rpc.LoadOwnStickers.answer({ collections: ownStickers(context) })),
  on(rpc.LoadStickerCollection, (context, request) =>
    rpc.LoadStickerCollection.answer({ collection: packOf(context, request.id, request.accessHash) }),
  ),
  on(rpc.AddStickerCollection, (context, request) => changeStickers(context, request, true)),
  on(rpc.RemoveStickerCollection, (context, request) => changeStickers(context, request, false)),
  on(rpc.CollectionDataCount, ({ store }, request) =>
    Int({
      value: (request.type ?? DIVISIONS) === DIVISIONS ? store.get<{ count: number }>('SELECT count(*) AS count FROM divisions')!.count : 0,
    }),
  ),
  collection,
  pageData,
]
