/*
 * Plays one continuous story against a bus and a panel from the testing helpers: no panel, a panel
 * that reads and clicks the icon, badge changes, and a new panel. The steps build on each other,
 * and `said` collects what the callbacks reported.
 */
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Panel, startBus, startPanel } from '../../testing/panel'
import { getTrayIconPath } from '../../tray-icon'
import type { TrayOptions } from '../shell'
import { openTray } from './tray'

const assets = path.resolve(import.meta.dirname, '../../../buildAssets')
const said: string[] = []
const options: TrayOptions = {
  tip: 'Small_Office',
  icon: (badge, isDark) => path.join(assets, getTrayIconPath('linux', badge, isDark)),
  onClick: () => void said.push('clicked'),
  menu: [
    { label: 'Small_Office', run: () => void said.push('shown') },
    { label: 'Quit', run: () => void said.push('ended') },
  ],
}

/**
 * Awaited at the top level because `skipIf` needs the answer while tests are being collected,
 * before `beforeAll` runs.
 */
const bus = await startBus()
let panel: Panel
beforeAll(() => {
  if (bus) process.env.DBUS_SESSION_BUS_ADDRESS = bus.address
})
afterAll(() => {
  panel?.close()
  bus?.stop()
})

test.skipIf(!bus)('a tray icon with its menu, its badges, and a panel that comes back', async () => {
  // The bus is there but no panel yet, so nobody could show an icon.
  expect(await openTray(options)).toBeUndefined()
  panel = await startPanel(bus!.address)
  const tray = (await openTray(options))!
  const [icon] = panel.icons as [string]
  expect(await panel.property(icon, 'Title')).toBe('Small_Office')
  expect(await panel.menu(icon)).toEqual(['Small__Office', 'Quit'])
  await panel.click(icon)
  await panel.choose(icon, 'Quit')
  expect(said).toEqual(['clicked', 'ended'])

  tray.setBadge('red')
  // `setBadge` doesn't wait for its signal to arrive, hence the polling.
  await expect.poll(panel.changes).toBe(1)
  expect(await panel.badgeColour(icon)).toEqual([0xe5, 0x39, 0x3f])
  tray.setBadge('grey')
  expect(await panel.badgeColour(icon)).toEqual([0x87, 0x96, 0xa3])

  // The same icon must reach the new panel without another `openTray`.
  panel.close()
  panel = await startPanel(bus!.address)
  await expect.poll(() => panel.icons).toEqual([icon])
})
