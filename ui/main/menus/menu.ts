import { createValue } from '../../../app/state'
import type { MenuAnchor, MenuCommand } from '../../kit/components/CommandMenu'

export interface OpenMenu {
  anchor: MenuAnchor
  commands: readonly (MenuCommand | false | null | undefined)[]
}

/** The one menu that is open on the main screen. */
export const MenuStore = createValue<OpenMenu | null>(null)

/** Opens a menu at an element, or at a point of the window for a right click. */
export const openMenu = (anchor: MenuAnchor, commands: OpenMenu['commands']): void => MenuStore.set({ anchor, commands })

export const closeMenu = (): void => MenuStore.set(null)
