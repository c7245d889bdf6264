/*
 * Tries the arithmetic of working times: the mistakes of a form, the sums over a range, and the
 * way from fields to a track and back. The present is handed in and the days are fixed ones in May
 * 2026, so the results don't depend on when the tests run.
 */
import { expect, test } from 'vitest'
import { hoursText, mistakesOf, timeOf, totalsOf, trackOf, type WorkingTime } from './working-time'

/**
 * Months count from 0, so 4 is May.
 */
const at = (day: number, hour: number, minute = 0) => new Date(2026, 4, day, hour, minute).getTime()
/**
 * The present of these tests. On the 10th an entrance at 9:00 has passed while a leaving at 17:30
 * is still ahead, so only the leaving is wrong.
 */
const noon = at(10, 12)
/**
 * From 9:00 to 17:30 are 510 minutes: other work of 8:30 just fits, and one minute more is a
 * mistake.
 */
const time = (changes: Partial<WorkingTime>): WorkingTime => ({
  ...{ day: at(9, 0), entrance: 9 * 60, leaving: 17 * 60 + 30, miscellaneous: 0, description: '' },
  ...changes,
})

test.each<[string, Partial<WorkingTime>, object]>([
  ['a whole day', { miscellaneous: 8 * 60 + 30 }, { entrance: null, leaving: null, miscellaneous: null }],
  ['more other work than work', { miscellaneous: 8 * 60 + 31 }, { miscellaneous: 'miscellaneous' }],
  ['left before it came', { leaving: 8 * 60 }, { entrance: 'startTime', leaving: 'endTime' }],
  ['nothing filled in', { entrance: null, leaving: null }, { entrance: 'required', leaving: 'required' }],
  ['today, and not over yet', { day: at(10, 0) }, { entrance: null, leaving: 'maximumLeave' }],
])('%s', (_, changes, mistakes) => expect(mistakesOf(time(changes), noon)).toMatchObject(mistakes))

/**
 * Begins at 9:00 and lasts as long as told. With 999 minutes the end runs over into the next day,
 * which `setHours` carries by itself.
 */
const track = (day: number, minutes: number, more: object = {}) => ({
  ...{ rid: `${day}`, date: 0, senderId: 1, isArchived: false, parentId: null, isNew: false },
  ...trackOf(time({ day: at(day, 0), leaving: 9 * 60 + minutes, miscellaneous: 30 })),
  ...more,
})

test('hours are summed over both days of a range', () => {
  const tracks = [track(1, 999), track(2, 480), track(3, 510), track(4, 540), track(5, 999)]
  // Starts at 15:00 and ends at 1:00, yet the 9:00 tracks of both days count: 480 + 510 + 540 =
  // 1530 minutes, or 25:30, less three times 30. The 999s on either side would show at once.
  const totals = totalsOf(tracks, at(2, 15), at(4, 1))
  expect([totals.operating, totals.miscellaneous, totals.net].map(hoursText)).toEqual(['۲۵:۳۰', '۰۱:۳۰', '۲۴:۰۰'])
})

test('what another program wrote without an end, swapped or as no time leaves the sum of the others right', () => {
  const ends = ['', 'soon', '1e18', String(at(1, 0))]
  // Each of these counts as 0 minutes, and other work is held between 0 and that length, so the
  // -600 adds nothing either.
  const broken = ends.map((end_date) => ({ ...track(3, 510), end_date, miscellaneous_duration: -600 }))
  const totals = totalsOf([...broken, track(3, 510)], at(3, 0), at(3, 0))
  expect([totals.operating, totals.miscellaneous].map(hoursText)).toEqual(['۰۸:۳۰', '۰۰:۳۰'])
})

test('abroad, where the clock passes midnight in between, the hours are the same', () => {
  const night = { ...track(3, 510), start_date: String(at(3, 22, 30)), end_date: String(at(4, 7)) }
  expect(hoursText(totalsOf([night], at(3, 0), at(3, 0)).operating)).toBe('۰۸:۳۰')
  expect(mistakesOf({ ...timeOf(night, noon), description: 'corrected' }, noon, night)).toEqual({
    entrance: null,
    leaving: null,
    miscellaneous: null,
  })
})

test('what was written is shown again', () => {
  expect(timeOf(track(9, 510), noon)).toEqual(time({ leaving: 17 * 60 + 30, miscellaneous: 30 }))
})
