/** From here on the reader counts as being at the end, and new messages are followed. */
const NEAR_END = 40

/**
 * The reader's place in a scrolled list. Its rows may come and go, grow and shrink: the rows in view stay where they are, and who
 * stands at the end stays there.
 */
export class Place {
  /** Set by whoever knows that newer rows exist which aren't drawn: their lack is no end. */
  hasMoreBelow = false
  isAtEnd = true
  /** Rows in view, with their distance from the top of the list. */
  private held: [row: Element, top: number][] = []
  /** Width and height of the view when it was noted. */
  private size = ''
  private scrollTop = 0
  private readonly frame: HTMLElement
  private readonly list: HTMLElement

  /** `frame` scrolls; the children of `list` are the rows. */
  constructor(frame: HTMLElement, list: HTMLElement) {
    this.frame = frame
    this.list = list
  }

  /** Of the message itself: the lines above it, for a day or for what is unread, come and go. */
  private top(row: Element, listTop = this.list.getBoundingClientRect().top): number {
    return (row.lastElementChild ?? row).getBoundingClientRect().top - listTop
  }

  /**
   * To be called after every scrolling. Where the view has another size, the browser has scrolled, not the reader; and where nothing has
   * moved, it was done from here, and a row may have grown since.
   */
  follow(): void {
    if (this.size === this.sizeNow() && this.frame.scrollTop !== this.scrollTop) this.note()
    else this.keep()
  }

  private sizeNow = () => `${this.frame.clientWidth} ${this.frame.clientHeight}`

  /** To be called when the reader has scrolled, and after everything that brings another row into view. */
  note(): void {
    const { scrollTop, clientHeight, scrollHeight } = this.frame
    this.size = this.sizeNow()
    this.scrollTop = scrollTop
    this.isAtEnd = !this.hasMoreBelow && scrollHeight - clientHeight - scrollTop <= NEAR_END
    const listTop = this.list.getBoundingClientRect().top
    this.held = this.rowsInView().map((row) => [row, this.top(row, listTop)])
  }

  /** To be called after every change of the rows, before it is painted. */
  keep(): void {
    if (this.isAtEnd && !this.hasMoreBelow) {
      this.toEnd()
      return
    }
    const held = this.held.find(([row]) => row.isConnected && row.parentElement === this.list)
    if (held) {
      // Safari goes back to the beginning where the window becomes narrow enough for another layout.
      const isLost = this.frame.scrollTop === 0 && this.size !== this.sizeNow()
      const target = (isLost ? this.scrollTop : this.frame.scrollTop) + this.top(held[0]) - held[1]
      if (target !== this.frame.scrollTop) this.frame.scrollTop = target
    }
    this.note()
  }

  toEnd(): void {
    this.frame.scrollTop = this.frame.scrollHeight
    this.note()
  }

  /** Brings a row to the top of the view, as far below it as `space` says. */
  toRow(row: Element, space = 0): void {
    this.frame.scrollTop += row.getBoundingClientRect().top - this.frame.getBoundingClientRect().top - space
    this.note()
  }

  /** Pixels that can still be scrolled up and down. */
  get room(): { above: number; below: number } {
    const { scrollTop, clientHeight, scrollHeight } = this.frame
    return { above: scrollTop, below: scrollHeight - clientHeight - scrollTop }
  }

  /** The rows in view, as they were noted last. */
  get inView(): Element[] {
    return this.held.map(([row]) => row)
  }

  private rowsInView(): Element[] {
    const rows = this.list.children
    const { top, bottom } = this.frame.getBoundingClientRect()
    let low = 0
    let high = rows.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (rows[middle]!.getBoundingClientRect().bottom <= top) low = middle + 1
      else high = middle
    }
    const found: Element[] = []
    for (let index = low; index < rows.length; index++) {
      if (rows[index]!.getBoundingClientRect().top >= bottom) break
      found.push(rows[index]!)
    }
    return found
  }
}
