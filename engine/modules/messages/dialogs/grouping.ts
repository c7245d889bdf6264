import type { Dialog } from '../../../model/dialog'
import { groupPeer, isGroup, uniqueId } from '../../../model/peer'
import type { Grouping } from '../../../runtime/storage/list-engine'

type All = ReadonlyMap<bigint, Dialog>

const DEEPEST = 8

const idOf = (dialog: Dialog): bigint => uniqueId(dialog.peer)
const parentIdOf = (dialog: Dialog): bigint | null => (dialog.parentId ? uniqueId(groupPeer(dialog.parentId)) : null)
export const parentOf = (dialog: Dialog, all: All): Dialog | undefined => all.get(parentIdOf(dialog) ?? -1n)

/**
 * Parent groups stand where their newest child would, show its message and count what is unread in all that aren't muted. A network
 * inside another group keeps to itself.
 */
export class DialogGrouping implements Grouping<Dialog> {
  /** By the parent's id. May name dialogs that have moved or gone. */
  private readonly children = new Map<bigint, Set<bigint>>()

  constructor(private readonly isMuted: (dialog: Dialog) => boolean) {}

  group(items: readonly Dialog[]): readonly Dialog[] {
    const all = new Map(items.map((dialog) => [idOf(dialog), dialog]))
    for (const dialog of items) this.note(dialog)
    // The deepest first, so that a parent sees where its children have come to stand.
    for (const { id } of items.map((dialog) => ({ id: idOf(dialog), depth: depthOf(dialog, all) })).sort((a, b) => b.depth - a.depth)) {
      all.set(id, this.lifted(all.get(id)!, all))
    }
    return [...all.values()]
  }

  related(changed: readonly Dialog[], all: All): readonly Dialog[] {
    const touched = new Map<bigint, Dialog>()
    for (const dialog of changed) {
      this.note(dialog)
      for (const one of [dialog, parentOf(dialog, all)]) if (one && isGroup(one.peer)) touched.set(idOf(one), one)
    }
    return [...touched.values()]
      .map((dialog) => [dialog, this.lifted(dialog, all)] as const)
      .flatMap(([was, is]) => (was === is ? [] : [is]))
  }

  readonly holds = (id: bigint): boolean => this.children.has(id)

  private note(dialog: Dialog): void {
    const parent = parentIdOf(dialog)
    if (parent === null) return
    const known = this.children.get(parent)
    if (known) known.add(idOf(dialog))
    else this.children.set(parent, new Set([idOf(dialog)]))
  }

  /** The same object when nothing about it is new. */
  private lifted(dialog: Dialog, all: All): Dialog {
    let newest: Dialog | undefined
    let childUnreadCount = 0
    for (const id of this.children.get(idOf(dialog)) ?? []) {
      const child = all.get(id)
      if (!child || parentIdOf(child) !== idOf(dialog) || child.groupType === 'NETWORK' || isAbove(child, dialog, all)) continue
      if (!this.isMuted(child)) childUnreadCount += child.unreadCount
      if (!newest || newest.sortDate < child.sortDate) newest = child
    }
    const child = newest && newest.sortDate > dialog.originalEngineSort ? newest : undefined
    const sortDate = child?.sortDate ?? dialog.originalEngineSort
    const isSame = dialog.child === child && dialog.sortDate === sortDate && dialog.childUnreadCount === childUnreadCount
    return isSame ? dialog : { ...dialog, child, sortDate, childUnreadCount }
  }
}

function* ancestors(dialog: Dialog, all: All): Generator<Dialog> {
  let parent = parentOf(dialog, all)
  // Others decide who stands under whom, and may have made a circle.
  for (let level = 0; parent && level < DEEPEST; level++, parent = parentOf(parent, all)) yield parent
}

const depthOf = (dialog: Dialog, all: All): number => [...ancestors(dialog, all)].length
function isAbove(dialog: Dialog, other: Dialog, all: All): boolean {
  for (const one of ancestors(other, all)) if (idOf(one) === idOf(dialog)) return true
  return false
}
