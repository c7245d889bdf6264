// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { getVerifiedInfo } from './entities'
import { useFileUploads } from './uploads'
import { markAnimationBusy, useAnimationBusyWatch } from './visibility'

test('a form that failed to send one file sends only that one again', async () => {
  // Read anew at every call of `send`, so setting it to true lets the second attempt for "b"
  // succeed.
  let isOnline = false
  const send = vi.fn(async (file: File) => {
    if (file.name === 'b' && !isOnline) throw new Error('offline')
    return `sent ${file.name}`
  })
  const { result } = renderHook(() => useFileUploads(send))
  act(() => {
    result.current.choose('cover', new File([], 'a'))
    result.current.choose('logo', new File([], 'b'))
    // A null stands for a field without a file: it comes back as null in the result, and `send` is
    // never called for it.
    result.current.choose('old', null)
  })
  await act(() => expect(result.current.sendAll()).rejects.toThrow('offline'))
  expect(result.current.files.logo?.hasFailed).toBe(true)
  isOnline = true
  await act(async () => expect(await result.current.sendAll()).toEqual({ cover: 'sent a', logo: 'sent b', old: null }))
  // "a" went through at the first attempt and its result is kept, so the second attempt sends "b"
  // alone.
  expect(send.mock.calls.map(([file]) => file.name)).toEqual(['a', 'b', 'b'])
})

test('who watches for long animations hears one start and one end, however often it is extended', () => {
  // The clock must be a fake one before the first animation is marked, or its end would wait for
  // real time.
  vi.useFakeTimers()
  const heard: string[] = []
  const { unmount } = renderHook(() =>
    useAnimationBusyWatch(
      () => heard.push('start'),
      () => heard.push('end'),
    ),
  )
  // Two animations overlap: the first would last until 300, the second until 500. At 400 only the
  // start has been heard, and at 500 the single end follows.
  const endFirst = markAnimationBusy(300)
  markAnimationBusy(500)
  // Ending the first one by hand must not cut short the second, which would otherwise be heard as
  // an end too early.
  endFirst() // an animation that another one has taken over from
  vi.advanceTimersByTime(400)
  expect(heard).toEqual(['start'])
  vi.advanceTimersByTime(100)
  expect(heard).toEqual(['start', 'end'])
  unmount()
  vi.useRealTimers()
})

test.each([
  ['{"date":1,"isTickHide":true}', { isVerified: true, isTickHide: true, showTick: false }],
  ['{"date":1}', { isVerified: true, isTickHide: false, showTick: true }],
  ['broken', { isVerified: false, isTickHide: false, showTick: false }],
  [null, { isVerified: false, isTickHide: false, showTick: false }],
])('the verification record %j', (verifiedInfo, expected) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(getVerifiedInfo({ verifiedInfo })).toEqual(expected)
})
