import { createStore } from '../../../app/state'
import type { MenuAnchor, MenuCommand } from '../../kit/components/CommandMenu'

export interface OpenMenu {
  anchor: MenuAnchor
  commands: readonly (MenuCommand | false | null | undefined)[]
}

type MenuAction = { type: 'OPEN_MENU'; menu: OpenMenu } | { type: 'CLOSE_MENU' }

/** The one menu that is open on the main screen. */
export const MenuStore = createStore<OpenMenu | null, MenuAction>({
  initial: null,
  reduce: (_, action) => (action.type === 'OPEN_MENU' ? action.menu : null),
})

/** Opens a menu at an element, or at a point of the window for a right click. */
export const openMenu = (anchor: MenuAnchor, commands: OpenMenu['commands']): void =>
  MenuStore.dispatch({ type: 'OPEN_MENU', menu: { anchor, commands } })

export const closeMenu = (): void => MenuStore.dispatch({ type: 'CLOSE_MENU' })
