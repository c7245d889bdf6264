/** A 64-bit number: a bigint, or a number where it is known to be small, such as a time. */
export type Long = bigint | number

/** Items from the largest sort key to the smallest; of equal keys the older one stands first. */
export class Ordered<T> {
  readonly items: T[] = []

  constructor(private readonly sort: (item: T) => Long) {}

  /** Puts the item in its place and says where that is. */
  insert(item: T): number {
    const index = this.firstAfter(this.sort(item))
    this.items.splice(index, 0, item)
    return index
  }

  /** Where this very item stands; -1 when it doesn't. */
  indexOf(item: T): number {
    const sort = this.sort(item)
    for (let index = this.firstAfter(sort) - 1; index >= 0 && this.sort(this.items[index]!) === sort; index--) {
      if (this.items[index] === item) return index
    }
    return -1
  }

  remove(item: T): number {
    const index = this.indexOf(item)
    if (index >= 0) this.items.splice(index, 1)
    return index
  }

  private firstAfter(sort: Long): number {
    let from = 0
    let to = this.items.length
    while (from < to) {
      const middle = (from + to) >>> 1
      if (this.sort(this.items[middle]!) < sort) to = middle
      else from = middle + 1
    }
    return from
  }
}
