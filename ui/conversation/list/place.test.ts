// @vitest-environment jsdom
import { beforeEach, describe, expect, test } from 'vitest'
import { Place } from './place'

const VIEW = 300

/** A list of rows with heights but no browser to lay them out. */
class Sheet {
  readonly frame = document.createElement('div')
  readonly list = document.createElement('div')
  readonly heights = new Map<Element, number>()
  scrollTop = 0

  constructor(rows: number, height = 100) {
    this.frame.append(this.list)
    document.body.append(this.frame)
    const total = () => [...this.list.children].reduce((sum, row) => sum + this.heights.get(row)!, 0)
    const place = (element: Element, top: () => number, height: () => number) => {
      element.getBoundingClientRect = () => ({ top: top(), bottom: top() + height() }) as DOMRect
    }
    place(
      this.frame,
      () => 50,
      () => VIEW,
    )
    place(this.list, () => 50 - this.scrollTop, total)
    Object.defineProperties(this.frame, {
      clientHeight: { value: VIEW },
      scrollHeight: { get: total },
      scrollTop: {
        get: () => this.scrollTop,
        set: (value: number) => (this.scrollTop = Math.max(0, Math.min(value, total() - VIEW))),
      },
    })
    for (let index = 0; index < rows; index++) this.list.append(this.row(height))
  }

  row(height: number): Element {
    const row = document.createElement('div')
    this.heights.set(row, height)
    row.getBoundingClientRect = () => {
      let top = 50 - this.scrollTop
      for (let before = row.previousElementSibling; before; before = before.previousElementSibling) top += this.heights.get(before)!
      return { top, bottom: top + this.heights.get(row)! } as DOMRect
    }
    return row
  }
}

describe('the reading place', () => {
  let sheet: Sheet
  let place: Place
  beforeEach(() => {
    sheet = new Sheet(20)
    place = new Place(sheet.frame, sheet.list)
  })
  const topOf = (row: Element) => row.getBoundingClientRect().top

  test('at the end, new rows and late growth are followed', () => {
    place.toEnd()
    sheet.list.append(sheet.row(80))
    sheet.heights.set(sheet.list.children[3]!, 400)
    place.keep()
    expect(place.room.below).toBe(0)
  })

  test('what grows before the browser has told of the scrolling is no way up', () => {
    place.toEnd()
    sheet.heights.set(sheet.list.lastElementChild!, 250)
    place.follow()
    expect(place.room.below).toBe(0)
    sheet.scrollTop -= 200
    place.follow()
    expect(place.isAtEnd).toBe(false)
  })

  test('further up, nothing that comes, goes or grows moves the rows in view', () => {
    place.toRow(sheet.list.children[10]!, 30)
    const row = sheet.list.children[10]!
    expect(topOf(row)).toBe(80)
    sheet.list.prepend(...[33, 71, 250].map((height) => sheet.row(height)))
    sheet.list.append(sheet.row(500))
    sheet.list.children[5]!.remove()
    sheet.heights.set(sheet.list.children[4]!, 312)
    place.keep()
    expect(topOf(row)).toBe(80)
    // Scrolled since, but not noted yet: the change is still made good by its own measure.
    sheet.scrollTop -= 60
    sheet.list.prepend(sheet.row(1000))
    place.keep()
    expect(topOf(row)).toBe(140)
  })

  test('a browser that goes back to the beginning as the window becomes narrow loses no place', () => {
    place.toRow(sheet.list.children[10]!, 30)
    const row = sheet.list.children[10]!
    Object.defineProperty(sheet.frame, 'clientWidth', { value: 400 })
    sheet.heights.set(sheet.list.children[2]!, 260)
    sheet.scrollTop = 0
    place.follow()
    expect(topOf(row)).toBe(80)
  })

  test('when the first row in view is deleted, the next one stays', () => {
    place.toRow(sheet.list.children[10]!)
    const next = sheet.list.children[11]!
    sheet.list.children[10]!.remove()
    place.keep()
    expect(topOf(next)).toBe(150)
  })

  test('the end of the drawn rows is no end while newer ones exist', () => {
    place.hasMoreBelow = true
    place.toEnd()
    const last = sheet.list.lastElementChild!
    const before = topOf(last)
    sheet.list.append(sheet.row(100))
    place.keep()
    expect(topOf(last)).toBe(before)
  })

  test('tells the rows in view', () => {
    place.toRow(sheet.list.children[4]!, 20)
    expect(place.inView.map((row) => [...sheet.list.children].indexOf(row))).toEqual([3, 4, 5, 6])
  })
})
