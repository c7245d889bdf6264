import type { AddressMessage, ToPage } from '../app/host'

/** What an address of the program's own scheme asks for. */
export type AddressRequest = { [Name in AddressMessage]: { name: Name; args: ToPage[Name] } }[AddressMessage]

/** "name://TOKEN" asks to join a group, "name://wallets-refresh…" comes from a payment page. */
export function readAddress(scheme: string, address: string): AddressRequest | undefined {
  const prefix = `${scheme}://`
  if (!address.startsWith(prefix)) return undefined
  const rest = address.slice(prefix.length)
  if (rest.startsWith('wallets-refresh')) return { name: 'wallets-refresh', args: { address } }
  // Systems and browsers like to add a slash.
  const token = rest.split('/')[0]!
  return token ? { name: 'join', args: { token } } : undefined
}

/**
 * Keeps what addresses ask for until the page can act on it: somebody who follows a join link may have to log in first,
 * and a page that is just loading hears nothing.
 */
export class AddressBox {
  private waiting: AddressRequest[] = []
  private readonly listeners = new Map<AddressMessage, number>()

  constructor(private readonly send: (request: AddressRequest) => void) {}

  add(request: AddressRequest): void {
    this.waiting.push(request)
    this.deliver()
  }

  listen(to: AddressMessage, isOn: boolean): void {
    this.listeners.set(to, Math.max(0, (this.listeners.get(to) ?? 0) + (isOn ? 1 : -1)))
    this.deliver()
  }

  /** The page is loaded anew. */
  forgetListeners(): void {
    this.listeners.clear()
  }

  private deliver(): void {
    const ready = this.waiting.filter(({ name }) => this.listeners.get(name))
    this.waiting = this.waiting.filter((request) => !ready.includes(request))
    for (const request of ready) this.send(request)
  }
}
