/*
 * Checks two pure functions of the main screen: which subsystems a person may create, given his
 * rights and the brand, and whether a key event matches a shortcut.
 */
import { expect, test } from 'vitest'
import type { JsUser } from '../../api'
import { HotkeyDefinitions, isPressed } from './hotkeys'
import { enabledSubsystems } from './rail/enabled-subsystems'

const brand = { hasPlus: true, notAllowedSubsystemsInPlus: [18] }

// The second row grants 18 too, which the brand lists as not allowed, so two names come out of
// three numbers. The last row is broken JSON and must give an empty list, not throw.
test.each([
  { who: 'nobody in particular', ext: null, offered: [] },
  { who: 'one with some rights', ext: { admin_subsystems: '[1, 4, 18]' }, offered: ['group', 'project'] },
  { who: 'one whose rights are unreadable', ext: { admin_subsystems: '{' }, offered: [] },
])('$who may create $offered', ({ ext, offered }) => {
  expect(enabledSubsystems(ext as JsUser['ext'], brand)).toEqual(offered)
})

test('an administrator may create everything, whatever the brand offers', () => {
  const ext = { admin_roles: 'support,admin' }
  expect(enabledSubsystems(ext, { ...brand, hasPlus: false })).toContain('webchannel')
  // The role is compared whole: "administration" merely begins with "admin" and grants nothing.
  expect(enabledSubsystems({ admin_roles: 'administration' }, brand)).toEqual([])
})

test('a shortcut goes by the letter on the key; Persian keyboards have none of them, and there the place counts', () => {
  const { openSettings, home } = HotkeyDefinitions.global.hotkeys
  const press = (init: Partial<KeyboardEvent>) =>
    ({ ctrlKey: true, shiftKey: false, altKey: false, metaKey: false, ...init }) as KeyboardEvent
  expect(isPressed(openSettings, press({ code: 'KeyS', key: 'س' }))).toBe(true)
  // A Turkish F keyboard.
  expect(isPressed(openSettings, press({ code: 'KeyS', key: 'i' }))).toBe(false)
  // The letter wins over the place: KeyK delivering "s" matches.
  expect(isPressed(openSettings, press({ code: 'KeyK', key: 's' }))).toBe(true)
  // Modifiers must match exactly, so an extra shift spoils ctrl+s.
  expect(isPressed(openSettings, press({ code: 'KeyS', key: 'S', shiftKey: true }))).toBe(false)
  expect(isPressed(home, press({ code: 'Digit1' }))).toBe(true)
  expect(isPressed(HotkeyDefinitions.taskModal.hotkeys.deleteTask, press({ code: 'Delete' }))).toBe(true)
})
