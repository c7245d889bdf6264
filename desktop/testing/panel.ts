/*
 * Plays the tray's side of a Linux desktop on a bus of its own. One function starts a private
 * D-Bus daemon and yields its address; the other connects there, claims the watcher's name and
 * notes who registers. The name an icon registers with is then the destination of each call made
 * to it, so `icons` supplies the argument for the panel's other methods.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { askDaemon, type Bus, connectBus } from '../shells/chromium/dbus'

// A desktop's panel in small: a session bus of its own, and the one who shows tray icons.

const WATCHER = 'org.kde.StatusNotifierWatcher'
const ITEM = 'org.kde.StatusNotifierItem'
const MENU = 'com.canonical.dbusmenu'
const PROPERTIES = 'org.freedesktop.DBus.Properties'

/** Undefined where no bus can be started. */
export async function startBus(): Promise<{ address: string; stop(): void } | undefined> {
  // `--nofork` keeps the daemon as this very child, so that `kill` reaches it. File descriptor 1
  // is the pipe from which the address is read.
  const daemon: ChildProcess = spawn('dbus-daemon', ['--session', '--nofork', '--print-address=1'], { stdio: ['ignore', 'pipe', 'ignore'] })
  const address = await new Promise<string | undefined>((done) => {
    daemon.on('error', () => done(undefined))
    daemon.on('exit', () => done(undefined))
    // The first output is the address. A promise settles once, so an exit after that changes
    // nothing.
    daemon.stdout!.once('data', (text) => done(String(text).trim()))
  })
  return address ? { address, stop: () => void daemon.kill() } : undefined
}

export interface Panel {
  /** Who has asked to be shown, in order. */
  readonly icons: string[]
  /** How many times an icon has changed. */
  readonly changes: () => number
  property(icon: string, name: string): Promise<unknown>
  /** The colour in the corner where the badge stands, as red, green, blue. */
  badgeColour(icon: string): Promise<number[]>
  click(icon: string): Promise<unknown>
  menu(icon: string): Promise<string[]>
  choose(icon: string, label: string): Promise<unknown>
  close(): void
}

export async function startPanel(address: string): Promise<Panel> {
  const icons: string[] = []
  let changes = 0
  const bus: Bus = await connectBus(
    {
      // The reply is an empty signature with no values.
      onCall: ({ member, body }) => {
        if (member !== 'RegisterStatusNotifierItem') return undefined
        icons.push(body[0] as string)
        return ['', []]
      },
      onSignal: ({ member }) => {
        if (member === 'NewIcon') changes++
      },
    },
    address,
  )
  // A bus delivers broadcast signals only to those who asked for them. Asked before the name is
  // claimed, so that no change of an icon that registers is missed.
  await askDaemon(bus, 'AddMatch', 's', [`type='signal',interface='${ITEM}'`])
  await askDaemon(bus, 'RequestName', 'su', [WATCHER, 0])
  const property = async (icon: string, name: string) => {
    // `Get` answers with one variant, which arrives as a pair of signature and value; the
    // signature is dropped.
    const [[, value]] = (await bus.call(icon, '/StatusNotifierItem', [PROPERTIES, 'Get'], 'ss', [ITEM, name])) as [[string, unknown]]
    return value
  }
  const entries = async (icon: string) => {
    // Asks for the root's layout (0), to any depth (-1), with all properties (an empty list). The
    // answer is a revision and the root node, of which only the children matter here.
    const [, [, , children]] = (await bus.call(icon, '/menu', [MENU, 'GetLayout'], 'iias', [0, -1, []])) as [
      number,
      [number, unknown, [string, [number, [string, [string, unknown]][]]][]],
    ]
    // A child is a variant around its node, and its label is a variant again, so the text stands
    // at index 1. Each entry must have a label.
    return children.map(([, [id, properties]]) => ({ id, label: Object.fromEntries(properties).label![1] as string }))
  }
  return {
    icons,
    changes: () => changes,
    property,
    async badgeColour(icon) {
      const [[width, height, argb]] = (await property(icon, 'IconPixmap')) as [[number, number, Uint8Array]]
      // Four bytes for each pixel: alpha, red, green, blue. In an icon of 32 by 32 the pixel is at
      // row 24, column 24: (24 * 32 + 24) * 4 = 3168, and the colour is in bytes 3169 to 3171.
      const at = (Math.floor(height * 0.77) * width + Math.floor(width * 0.77)) * 4
      return [...argb.subarray(at + 1, at + 4)]
    },
    click: (icon) => bus.call(icon, '/StatusNotifierItem', [ITEM, 'Activate'], 'ii', [0, 0]),
    menu: async (icon) => (await entries(icon)).map(({ label }) => label),
    async choose(icon, label) {
      // The label must be in the menu as it is now; its id is looked up afresh for each choice.
      const { id } = (await entries(icon)).find((entry) => entry.label === label)!
      return bus.call(icon, '/menu', [MENU, 'EventGroup'], 'a(isvu)', [[[id, 'clicked', ['i', 0], 0]]])
    },
    close: () => bus.close(),
  }
}
