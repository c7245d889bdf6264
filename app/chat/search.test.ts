// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { applyOperations, type ConnectState, type Operations } from '../../api'
import { createSearch } from './search'

// With 50 ms between keys the pause of 100 ms never comes, so the limit of 300 ms decides: the
// first search starts at 300 ms with 'ali re', which was typed at 250. 'ali rez' opens a new wait
// at 300 and is asked at 400.
test('typing searches at intervals, and a slow answer never replaces a newer one', async () => {
  vi.useFakeTimers()
  const asked: string[] = []
  const answers = new Map<string, (results: string[]) => void>()
  const search = createSearch<string>((query) => {
    asked.push(query)
    return new Promise((done) => answers.set(query, done))
  })
  for (const query of ['a', 'al', 'ali', 'ali ', 'ali r', 'ali re', 'ali rez']) {
    search.setQuery(query)
    await vi.advanceTimersByTimeAsync(50)
  }
  await vi.advanceTimersByTimeAsync(100)
  expect(asked).toEqual(['ali re', 'ali rez'])
  answers.get('ali rez')!(['new'])
  await vi.advanceTimersByTimeAsync(0)
  // The older answer arrives last, and is dropped because the query in the state is no longer 'ali
  // re'.
  answers.get('ali re')!(['old'])
  await vi.advanceTimersByTimeAsync(0)
  expect(search.getState()).toMatchObject({ results: ['new'], isSearching: false })
  // An empty query clears the results without starting a timer, so the number of searches stays at
  // 2.
  search.setQuery('')
  await vi.advanceTimersByTimeAsync(500)
  expect([asked.length, search.getState().results]).toEqual([2, []])
  vi.useRealTimers()
})

test('what a search finds first is there at once; the rest comes page by page, until all are here', async () => {
  vi.useFakeTimers()
  applyOperations({
    bindConnectState: (deliver: (state: ConnectState) => void) => {
      deliver('online')
      return { unbind() {} }
    },
  } as unknown as Partial<Operations>)
  let isBroken = false
  const asked: number[] = []
  const search = createSearch<number>(
    async () => [1, 2],
    async (_, known) => {
      // Notes how many results were known at each request, which shows both where a page starts
      // and how often one was asked for.
      asked.push(known.length)
      await new Promise((done) => setTimeout(done, 50))
      if (isBroken) throw new Error('lost')
      return { results: [known.length + 1, known.length + 2].filter((one) => one <= 5), count: 5 }
    },
  )
  const state = () => [search.getState().results.length, search.getState().count]
  search.setQuery('a')
  // The search runs at 100 ms and at once asks for the page after its two results. That page takes
  // 50 ms more, so until then the count is just what was found first.
  await vi.advanceTimersByTimeAsync(110)
  expect(state()).toEqual([2, 2])
  await vi.advanceTimersByTimeAsync(50)
  expect(state()).toEqual([4, 5])
  isBroken = true
  // Both calls share one request, so 4 is noted once for them and both fail together. The
  // expectation is attached before the clock moves, or the rejection would find nobody handling
  // it.
  const failed = expect(Promise.all([search.findMore(), search.findMore()])).rejects.toThrow('lost')
  await vi.advanceTimersByTimeAsync(50)
  await failed
  isBroken = false
  // The failure has cleared the shared request, so this call asks again from 4 and gets only 5,
  // which makes the list whole.
  void search.findMore()
  await vi.advanceTimersByTimeAsync(50)
  // No time passes here: a further request would wait for its timer forever, so this also shows
  // that a whole list asks for nothing.
  await search.findMore()
  expect([state(), asked]).toEqual([
    [5, 5],
    [2, 4, 4],
  ])
  vi.useRealTimers()
})

test('without a connection a search says so, and finds once there is one', async () => {
  vi.useFakeTimers()
  let tell: (state: ConnectState) => void = () => {}
  let state: ConnectState = 'connecting'
  applyOperations({
    bindConnectState: (deliver: typeof tell) => {
      tell = deliver
      // A new binding hears the state of that moment, and `tell` reaches the latest one when the
      // state changes later.
      deliver(state)
      return { unbind() {} }
    },
  } as unknown as Partial<Operations>)
  const search = createSearch<string>(async () => ['found'])
  search.setQuery('ali')
  await vi.advanceTimersByTimeAsync(500)
  expect(search.getState()).toMatchObject({ results: [], isSearching: false, failure: 'common.offline' })
  state = 'online'
  tell(state)
  await vi.advanceTimersByTimeAsync(500)
  expect(search.getState()).toMatchObject({ results: ['found'], failure: null })
  vi.useRealTimers()
})
