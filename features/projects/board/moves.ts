import { createContext, type RefObject } from 'react'
import type { MenuAnchor, MenuCommand } from '../../../ui/kit/components/CommandMenu'
import { openMenu } from '../../../ui/main/menus/menu'

/** How cards and lists go elsewhere without being dragged: by keyboard, and with a finger. */
export interface Moves {
  /** The lane's cards in their order. */
  shown: readonly { rid: string }[]
  /** Puts a task before another one of this lane, or last for null. */
  place(task: string, before: string | null): void
  /** The other lists. */
  lists: readonly { id: string; title: string }[]
  /** Puts a task on top of another list. */
  placeIn(list: string, task: string): void
}

/** Read when a menu opens, so that no card is drawn again when another one moves. */
export const MovesContext = createContext<RefObject<Moves> | null>(null)

export function moveCommands({ shown, place, lists, placeIn }: Moves, rid: string, at: MenuAnchor): (MenuCommand | false)[] {
  const index = shown.findIndex(({ rid: id }) => id === rid)
  const to = (before: number) => () => place(rid, shown[before]?.rid ?? null)
  return [
    index > 0 && { textId: 'contextmenu.project.moveUp', icon: 'ArrowUp', startsGroup: true, testId: 'move-up', run: to(index - 1) },
    index < shown.length - 1 && {
      textId: 'contextmenu.project.moveDown',
      icon: 'ArrowDown',
      startsGroup: index === 0,
      testId: 'move-down',
      run: to(index + 2),
    },
    lists.length > 0 && {
      textId: 'contextmenu.project.moveToList',
      icon: 'ArrowForward',
      testId: 'move-to-list',
      run: () =>
        openMenu(
          at,
          lists.map(({ id, title }) => ({ text: title, run: () => placeIn(id, rid) })),
        ),
    },
  ]
}
