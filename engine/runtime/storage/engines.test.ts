/*
 * Runs the list engine, its display lists and the key-value engine against a storage in memory,
 * through the provider that makes them. A change enters by an engine, which writes it to storage
 * and passes it on to the lists or listeners; the tests look at both ends. A restart is played by
 * opening a second provider over the same storage. The small entity and grouping below take the
 * place of real records, with parents that move along with their children.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { setLogHandler } from '../log'
import { MemoryStorage, testSurroundings } from '../test-surroundings'
import { DisplayListSource } from './display-list'
import { ViewModelCollection } from './key-value-engine'
import type { Grouping, ListEntity } from './list-engine'
import { JsStorageProvider } from './provider'

/**
 * `sort` is where the item stands now. `own` is set only once a parent has been lifted, and
 * remembers the place it would have without children.
 */
type Item = { id: number; sort: number; own?: number; parent?: number; name?: string }

const entity: ListEntity<Item> = {
  id: (item) => item.id,
  sort: (item) => item.sort,
  storedSort: (item) => item.own ?? item.sort,
  // Stores the item's own place, not the lifted one. Otherwise a parent would come back after a
  // restart with its child's place as its own, and could never sink below it again.
  encode: (item) => new TextEncoder().encode(JSON.stringify({ ...item, sort: item.own ?? item.sort })),
  decode: (bytes) => JSON.parse(new TextDecoder().decode(bytes)),
}

/** A parent stands where its newest child does. */
const lift = (parent: Item, items: Iterable<Item>): Item => {
  const own = parent.own ?? parent.sort
  // Starts from the own place, not the current one, so a parent also sinks when its newest child
  // moves down. With own place 10 and children at 5 and 30 it stands at 30.
  const newest = Math.max(own, ...[...items].filter((item) => item.parent === parent.id).map((item) => item.sort))
  // An unchanged parent is returned as the same object, not a copy.
  return newest === parent.sort ? parent : { ...parent, own, sort: newest }
}
const grouping: Grouping<Item> = {
  group: (items) => items.map((item) => lift(item, items)),
  related: (changed, all) =>
    changed.flatMap((item) => {
      // An item without a parent, or whose parent is not in the list, moves nobody else.
      const parent = item.parent === undefined ? undefined : all.get(BigInt(item.parent))
      return parent ? [lift(parent, all.values())] : []
    }),
  holds: () => false,
}

// Some tests provoke failures that are logged; this keeps them out of the output.
beforeEach(() => setLogHandler(() => {}))
afterEach(() => setLogHandler(null))

/**
 * Passing the storage of an earlier call gives new engines over old records, as after a restart.
 */
function open(name = 'dialogs_1', storage = new MemoryStorage()) {
  const surroundings = testSurroundings({ storage })
  const provider = new JsStorageProvider(surroundings)
  return { provider, surroundings, storage, engine: provider.listEngine(name, entity, grouping) }
}

describe('list engine and display lists', () => {
  it('push the items in order after every change', () => {
    const { engine } = open()
    const source = new DisplayListSource(engine, { convert: (item) => item.id })
    const seen: number[][] = []
    const reversed: number[][] = []
    source.subscribe((ids) => seen.push(ids))
    source.subscribe((ids) => reversed.push(ids), { reversed: true })
    for (const [id, sort] of [
      [1, 5],
      [2, 9],
      [3, 7],
      [4, 7],
    ] as const)
      engine.addOrUpdateItem({ id, sort })
    // The highest sort key comes first, and of the equal keys 7 the later arrival goes behind. The
    // first, empty entry comes from subscribing.
    expect(seen).toEqual([[], [1], [2, 1], [2, 3, 1], [2, 3, 4, 1]])
    expect(reversed.at(-1)).toEqual([1, 4, 3, 2])
    engine.addOrUpdateItem({ id: 1, sort: 10 })
    expect(seen.at(-1)).toEqual([1, 2, 3, 4])
    engine.removeItems([3, 77])
    expect(seen.at(-1)).toEqual([1, 2, 4])
    engine.removeItem(77)
    // Five calls so far from subscribing and adding, one from the move to 10, one from removing 3.
    // Removing the unknown 77 publishes nothing.
    expect(seen).toHaveLength(7)
    engine.replaceItems([
      { id: 8, sort: 1 },
      { id: 9, sort: 2 },
    ])
    expect(seen.at(-1)).toEqual([9, 8])
  })

  it('compute extras from neighbours, for changed places only', () => {
    const { engine } = open()
    let computed = 0
    const source = new DisplayListSource(engine, {
      convert: (item) => item.id,
      extra: (previous: Item | null, item: Item, next: Item | null) => {
        computed++
        return `${previous?.id ?? ''}<${item.id}<${next?.id ?? ''}`
      },
    })
    let extras: (string | null)[] | null = null
    source.subscribe((_, next) => (extras = next))
    engine.addOrUpdateItems(Array.from({ length: 100 }, (_, id) => ({ id, sort: -id })))
    computed = 0
    // Key -50 equals that of item 50, so 200 lands right behind it. Only the new item and its two
    // neighbours, 50 and 51, need new extras: three computations, not 101.
    engine.addOrUpdateItem({ id: 200, sort: -50 })
    expect(computed).toBe(3)
    expect(extras!.slice(50, 53)).toEqual(['49<50<200', '50<200<51', '200<51<52'])
    engine.removeItem(200)
    expect(extras!.slice(50, 52)).toEqual(['49<50<51', '50<51<52'])
  })

  it('filter: what is no longer accepted stays, as it is now, until the list is filled again', () => {
    const { engine } = open()
    const source = new DisplayListSource(engine, { convert: (item) => item.name })
    let names: (string | undefined)[] = []
    source.subscribe((next) => (names = next), { filter: (item) => item.name !== 'read' })
    engine.addOrUpdateItem({ id: 1, sort: 1, name: 'read' })
    expect(names).toEqual([])
    engine.addOrUpdateItem({ id: 1, sort: 1, name: 'unread' })
    // Already shown, so it stays although the filter refuses it, but with its new plain value.
    engine.addOrUpdateItem({ id: 1, sort: 1, name: 'read' })
    expect(names).toEqual(['read'])
    // Unlike addOrUpdateItem above, this call has the list filled again, even for a single item,
    // and the filter now drops the read one.
    engine.addOrUpdateItems([{ id: 2, sort: 2, name: 'two' }])
    expect(names).toEqual(['two'])
  })

  it('what was moved elsewhere leaves at once where a list says so', () => {
    const { engine } = open()
    const seen: string[][] = []
    const source = new DisplayListSource(engine, { convert: (item) => item.name ?? '' })
    source.subscribe((names) => seen.push(names), {
      filter: (item) => !item.parent,
      // The item's parent goes from undefined to 1, so `stays` says no and the list drops it
      // without waiting to be filled again.
      stays: (before, now) => before.parent === now.parent,
    })
    engine.addOrUpdateItems([
      { id: 1, sort: 1, name: 'a' },
      { id: 2, sort: 2, name: 'b' },
    ])
    engine.addOrUpdateItem({ id: 2, sort: 2, name: 'b', parent: 1 })
    expect(seen.at(-1)).toEqual(['a'])
  })

  it('bind a callback once, refresh what changed outside, and survive a callback that throws', () => {
    const { engine } = open()
    let suffix = ''
    const source = new DisplayListSource(engine, { convert: (item) => `${item.id}${suffix}` })
    const seen: string[][] = []
    const callback = (ids: string[]) => void seen.push(ids)
    engine.addOrUpdateItem({ id: 1, sort: 1 })
    // Subscribed first and throwing as soon as there are two items, it must not keep the other
    // list from hearing of them.
    const broken = (ids: string[]) => {
      if (ids.length > 1) throw new Error('broken')
    }
    source.subscribe(broken)
    source.subscribe(callback)
    // Subscribing again replaces the callback's earlier list. It is called with the current items
    // once more, but the next change reaches it only once.
    source.subscribe(callback)
    engine.addOrUpdateItem({ id: 2, sort: 2 })
    suffix = '!'
    source.refresh([1, 99])
    // Only item 1 was refreshed, so 2 keeps the plain value made before the suffix changed. The
    // unknown 99 is passed over.
    expect(seen).toEqual([['1'], ['1'], ['2', '1'], ['2', '1!']])
    source.unsubscribe(callback)
    engine.clear()
    expect(seen).toHaveLength(4)
  })

  it('lifts parents with their children, stores their own place, and ends when parents go in a circle', () => {
    const { engine, storage } = open()
    engine.addOrUpdateItems([
      { id: 1, sort: 10 },
      { id: 2, sort: 20 },
      { id: 3, sort: 5, parent: 1 },
    ])
    // The child rises from 5 to 30 and takes parent 1 along, from 10 to 30 and past item 2 at 20.
    engine.addOrUpdateItem({ id: 3, sort: 30, parent: 1 })
    expect(engine.ordered.map((item) => item.id)).toEqual([3, 1, 2])
    const again = open('dialogs_1', storage).engine
    // Stored with 10, the parent is lifted to 30 again on loading, and its own place is still
    // known.
    expect(again.ordered.map((item) => [item.id, item.sort, item.own])).toEqual([
      [3, 30, undefined],
      [1, 30, 10],
      [2, 20, undefined],
    ])

    // Each is the other's parent. 7 rises from 1 to 2, the place of 8, while 8 finds nothing newer
    // than itself; since lifting takes the maximum, it cannot climb any further.
    engine.addOrUpdateItems([
      { id: 7, sort: 1, parent: 8 },
      { id: 8, sort: 2, parent: 7 },
    ])
    expect(engine.getValue(8)?.sort).toBe(2)
  })

  it('keeps conversations in memory only', () => {
    // The name is all that sets this engine apart from the stored ones in the other tests.
    const { engine, storage } = open('chat_12')
    engine.addOrUpdateItem({ id: 1, sort: 1 })
    expect(engine.head()).toEqual({ id: 1, sort: 1 })
    expect(storage.keys()).toEqual([])
  })

  it('skips stored items that cannot be read', () => {
    const { engine, storage } = open()
    engine.addOrUpdateItems([
      { id: 1, sort: 1 },
      { id: 2, sort: 2 },
    ])
    // Replaces the stored record of item 1 by bytes that are not JSON. Decoding fails for that one
    // alone, and item 2 still loads.
    storage.setItem('list_dialogs_1_1', 'AAAA')
    expect(open('dialogs_1', storage).engine.ordered.map((item) => item.id)).toEqual([2])
  })

  it('costs no more to change one item of many than one of few', () => {
    const costs = [100, 5000].map((count) => {
      const { engine, storage } = open()
      engine.addOrUpdateItems(Array.from({ length: count }, (_, id) => ({ id, sort: id })))
      let characters = 0
      const { setItem } = storage
      // Replaced only after the list has been filled, so just the 2000 single changes are counted.
      storage.setItem = (key, value) => {
        characters += value.length
        setItem.call(storage, key, value)
      }
      for (let turn = 0; turn < 2000; turn++) engine.addOrUpdateItem({ id: turn % count, sort: count + turn })
      return characters
    })
    // Writing the whole list at each change would make the longer one cost about 50 times as much.
    // The margin leaves room for longer numbers.
    expect(costs[1]! / costs[0]!).toBeLessThan(3)
  })
})

describe('key-value engine', () => {
  it('answers from memory, tells listeners later and all at once, and keeps view models current', async () => {
    const { provider, surroundings, storage } = open()
    const users = provider.keyValueEngine('users', entity)
    // Made before the listener below is added, so the view models are updated first and the
    // listener finds item and model with the same name.
    const models = new ViewModelCollection(users, (item) => {
      const model = { name: item.name, update: (next: Item) => void (model.name = next.name) }
      return model
    })
    const told: string[] = []
    users.addListener((items) => told.push(items.map((item) => `${item.name}/${models.get(item.id).name}`).join()))
    users.addOrUpdateItem({ id: 1, sort: 0, name: 'Ali' })
    expect(models.get(1).name).toBe('Ali')
    users.addOrUpdateItems([
      { id: 1, sort: 0, name: 'Sara' },
      { id: 2, sort: 0, name: 'Reza' },
    ])
    // Both changes are in memory already, yet no listener has run: they are told on a later turn,
    // which `settle` lets happen.
    expect(told).toEqual([])
    await surroundings.clock.settle()
    expect(told.at(-1)).toBe('Sara/Sara,Reza/Reza')
    expect(() => models.get(3)).toThrow('Unable to find object #3')
    const again = new JsStorageProvider(testSurroundings({ storage })).keyValueEngine('users', entity)
    expect([...again.values()].map((item) => item.name)).toEqual(['Sara', 'Reza'])
  })

  it('makes a missing record up without storing it', () => {
    const { provider, storage } = open()
    // The third argument makes a record for an id that was never stored. It is handed out without
    // being written.
    const states = provider.keyValueEngine('chat_states', entity, (id) => ({ id: Number(id), sort: 0 }))
    expect(states.getValue(12)).toEqual({ id: 12, sort: 0 })
    expect(storage.keys()).toEqual([])
  })

  it('forgets everything when the storage is cleared, but what others keep there', () => {
    const { provider, storage, engine } = open()
    const users = provider.keyValueEngine('users', entity)
    users.addOrUpdateItem({ id: 1, sort: 0 })
    engine.addOrUpdateItem({ id: 1, sort: 1 })
    provider.preferences.putInt('updates_seq', 3)
    storage.setItem('tech_unique_id', 'abc')
    provider.clear()
    expect(storage.keys()).toEqual(['tech_unique_id'])
    // The engines made before the clearing must forget what they hold in memory too, or they would
    // go on answering with deleted records.
    expect([users.getValue(1), engine.count()]).toEqual([null, 0])
    // An engine stays usable after the clearing, and what it stores then is found by a new
    // provider.
    users.addOrUpdateItem({ id: 1, sort: 0 })
    expect(new JsStorageProvider(testSurroundings({ storage })).keyValueEngine('users', entity).getValue(1)).not.toBeNull()
  })
})
