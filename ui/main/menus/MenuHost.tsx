/*
 * Draws the menu held in MenuStore and empties that store on closing.
 */
import { useRef } from 'react'
import { useStore } from '../../../app/state'
import { CommandMenu } from '../../kit/components/CommandMenu'
import { closeMenu, MenuStore } from './menu'

export function MenuHost() {
  const menu = useStore(MenuStore)
  // Its entries stay while it fades out.
  const last = useRef(menu)
  // Closing sets the store to null, so the anchor goes at once while the ref still supplies the
  // commands.
  if (menu) last.current = menu
  return <CommandMenu anchor={menu?.anchor ?? null} commands={last.current?.commands ?? []} onClose={closeMenu} />
}
