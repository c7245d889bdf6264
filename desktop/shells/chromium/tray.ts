/*
 * Puts an icon with a menu into a Linux panel by answering the panel's calls on the session bus.
 * `openTray` prepares tables of properties and methods, connects, and registers with the watcher;
 * from then on the panel asks and the tables answer. The current badge is the shared state:
 * `setBadge` changes it and sends a signal, and the panel fetches the picture anew.
 */
import { readFileSync } from 'node:fs'
import type { Badge, TrayOptions } from '../shell'
import { type Answer, askDaemon, type Bus, connectBus } from './dbus'
import type { Message } from './dbus-format'
import { readPng } from './png'

// A tray icon with its menu, as Linux desktops ask for it: they read its properties over the session's bus and call it when it is clicked.

const ITEM = 'org.kde.StatusNotifierItem'
const WATCHER = 'org.kde.StatusNotifierWatcher'
const MENU = 'com.canonical.dbusmenu'

const registerAt = (bus: Bus) => bus.call(WATCHER, '/StatusNotifierWatcher', [WATCHER, 'RegisterStatusNotifierItem'], 's', [bus.name])

export async function canShowTray(): Promise<boolean> {
  try {
    const bus = await connectBus()
    // The watcher's name has an owner only while some program that keeps tray icons is running.
    const [isThere] = await askDaemon(bus, 'NameHasOwner', 's', [WATCHER])
    bus.close()
    return isThere === true
  } catch {
    return false // no bus, no tray
  }
}

/** Undefined where no desktop shows tray icons. */
export async function openTray(options: TrayOptions): Promise<{ setBadge(badge: Badge): void } | undefined> {
  let badge: Badge = 'none'
  // Functions, not values, so that each read builds the answer anew and `IconPixmap` follows the
  // current `badge`.
  const properties: Record<string, () => Record<string, [signature: string, value: unknown]>> = {
    [ITEM]: () => ({
      Category: ['s', 'Communications'],
      Id: ['s', options.tip],
      Title: ['s', options.tip],
      Status: ['s', 'Active'],
      IconName: ['s', ''],
      IconPixmap: ['a(iiay)', [pixmap(options.icon(badge, false))]],
      ToolTip: ['(sa(iiay)ss)', ['', [], options.tip, '']],
      ItemIsMenu: ['b', false],
      Menu: ['o', '/menu'],
    }),
    [MENU]: () => ({ Version: ['u', 3], Status: ['s', 'normal'], TextDirection: ['s', 'ltr'] }),
  }
  // An underscore would mark a key.
  const entry = (id: number) =>
    Object.entries({ label: ['s', options.menu[id - 1]!.label.replaceAll('_', '__')], enabled: ['b', true], visible: ['b', true] })
  // Id 0 is the menu's root in the layout below, so entries count from 1 and `menu[0]` has id 1.
  const ids = options.menu.map((_, index) => index + 1)
  const isEntry = (id: unknown): id is number => ids.includes(id as number)
  const click = ([id, kind]: unknown[]) => {
    if (isEntry(id) && kind === 'clicked') options.menu[id - 1]!.run()
  }

  const members: Record<string, (body: unknown[]) => Answer | undefined> = {
    'org.freedesktop.DBus.Properties.Get': ([of, name]) => {
      // An unknown interface or property gives undefined instead of an answer.
      const value = properties[of as string]?.()[name as string]
      return value && ['v', [value]]
    },
    'org.freedesktop.DBus.Properties.GetAll': ([of]) => ['a{sv}', [Object.entries(properties[of as string]?.() ?? {})]],
    [`${ITEM}.Activate`]: () => {
      options.onClick()
      return ['', []]
    },
    [`${ITEM}.SecondaryActivate`]: () => ['', []],
    [`${ITEM}.ContextMenu`]: () => ['', []],
    [`${ITEM}.Scroll`]: () => ['', []],
    [`${MENU}.GetLayout`]: () => {
      const entries = ids.map((id) => ['(ia{sv}av)', [id, entry(id), []]])
      return ['u(ia{sv}av)', [1, [0, [['children-display', ['s', 'submenu']]], entries]]]
    },
    [`${MENU}.GetGroupProperties`]: ([asked]) => {
      // An empty list asks for every entry. Ids that aren't ours, the root's 0 among them, are
      // dropped, since `entry` would fail on them.
      const some = asked as number[]
      return ['a(ia{sv})', [(some.length > 0 ? some.filter(isEntry) : ids).map((id) => [id, entry(id)])]]
    },
    [`${MENU}.AboutToShow`]: () => ['b', [false]],
    [`${MENU}.AboutToShowGroup`]: () => ['aiai', [[], []]],
    [`${MENU}.Event`]: (event) => {
      click(event)
      return ['', []]
    },
    [`${MENU}.EventGroup`]: ([events]) => {
      // Several events may come in one call; each takes the same path as a single one.
      for (const event of events as unknown[][]) click(event)
      return ['ai', [[]]]
    },
  }

  let bus: Bus | undefined
  try {
    bus = await connectBus({
      onCall: (call) => members[`${call.interface}.${call.member}`]?.(call.body),
      // The panel was started anew and knows no icons.
      onSignal: (signal) => {
        // `bus` is still unset while the connection is being made, and a signal in that time is
        // passed over.
        if (bus && isNewWatcher(signal)) registerAt(bus).catch((error) => console.warn('The tray icon is gone', error))
      },
    })
    // Asked for before registering, so that a watcher which restarts between the two steps is
    // still noticed.
    await askDaemon(bus, 'AddMatch', 's', [`type='signal',member='NameOwnerChanged',arg0='${WATCHER}'`])
    await registerAt(bus)
  } catch (error) {
    console.info('This desktop shows no tray icons:', error instanceof Error ? error.message : error)
    // With no watcher the registration fails although the connection stands, so it has to be
    // closed here. It is undefined if connecting itself failed.
    bus?.close()
    return undefined
  }
  // A constant keeps its narrowed type inside `setBadge`; `bus` can be reassigned, so there it
  // would count as possibly undefined.
  const tray = bus
  return {
    setBadge(next) {
      badge = next
      tray.emit('/StatusNotifierItem', [ITEM, 'NewIcon'])
    },
  }
}

/**
 * The body holds the name, its old owner and its new owner. The last is empty when the watcher
 * leaves, so only an arrival counts.
 */
const isNewWatcher = ({ member, body }: Message) => member === 'NameOwnerChanged' && body[0] === WATCHER && body[2] !== ''

/**
 * Kept by path, because panels may read the properties often; each file is read and decoded once.
 */
const pixmaps = new Map<string, readonly [width: number, height: number, argb: Uint8Array]>()
function pixmap(file: string) {
  let found = pixmaps.get(file)
  if (!found) {
    const { width, height, pixels } = readPng(readFileSync(file))
    const argb = new Uint8Array(pixels.length)
    for (let at = 0; at < pixels.length; at += 4) {
      // The bus wants alpha first: the bytes 10, 20, 30, 255 become 255, 10, 20, 30.
      argb[at] = pixels[at + 3]!
      argb.set(pixels.subarray(at, at + 3), at + 1)
    }
    pixmaps.set(file, (found = [width, height, argb]))
  }
  return found
}
