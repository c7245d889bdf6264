import type { BindingHandle, CoreConfig, Operations } from '../../api'
import { createMessenger, type Messenger, type Surroundings } from './messenger'
import { pageSurroundings } from './page'

type Method = (...args: never[]) => unknown

let messenger: Messenger | null = null

/** Lists are bound once a function, whatever they are asked for; all else once a function and value. */
const LISTS = new Set(['bindDialogs', 'bindContacts', 'bindSearch'])

/** Other programs know these operations by names that `Api` doesn't use. */
const OTHER_NAMES = {
  archiveMessage: 'archiveMessages',
  cancelLoadHistory: 'cancelLoadChat',
  doCall: 'makeCall',
  doGroupCall: 'makeGroupCall',
  getInviteLink: 'getInviteUrl',
  getMyUid: 'getUid',
  getWalletTransactionsEx: 'getWalletTransactions',
  joinGroupViaLink: 'joinGroupViaToken',
  leaveAndDeleteGroup: 'leaveGroup',
  messageRead: 'readMessages',
  removeOtherWalletToBrand: 'removeOtherWalletFromBrand',
  revokeInviteLink: 'revokeInviteUrl',
  sendAnimation: 'sendAnimationMessage',
  sendClipboardPhoto: 'sendClipboardPhotoMessage',
  sendFile: 'sendFileMessage',
  sendMessage: 'sendTextMessage',
  sendPhoto: 'sendPhotoMessage',
  unarchiveMessage: 'unarchiveMessages',
  uploadImage: 'uploadImageLongPost',
} satisfies Record<string, keyof Operations>

/**
 * The engine for other programs on the page. An object of this class has every operation as a method, those too that `Api` has no place
 * for. What is bound by `bindUser` is let go by `unbindUser` with the same arguments.
 */
export class KyrelApp {
  /** Without an argument it reaches the page's engine, as soon as there is one. */
  constructor(other?: KyrelApp) {
    if (other) Object.assign(this, other)
    else if (messenger) Object.assign(this, methodsOf(messenger))
  }

  static getMessenger(): Messenger | null {
    return messenger
  }

  /** Starts the page's engine. Throws for a configuration that is of no use. */
  init(config: CoreConfig, surroundings: Surroundings = pageSurroundings()): void {
    messenger = createMessenger(config, surroundings)
    Object.assign(this, methodsOf(messenger))
  }
}

function methodsOf({ operations, more }: Messenger): Record<string, Method> {
  const renamed = Object.entries(OTHER_NAMES).map(([name, operation]) => [name, operations[operation]])
  const methods: Record<string, Method> = { ...operations, ...more, ...Object.fromEntries(renamed) }
  for (const [name, bind] of Object.entries(methods)) if (name.startsWith('bind')) Object.assign(methods, pair(name, bind as Bind))
  return methods
}

type Bind = (...args: unknown[]) => BindingHandle

function pair(name: string, bind: Bind): Record<string, Method> {
  const handles = new Map<unknown, Map<string, BindingHandle>>()
  const placeOf = (args: readonly unknown[]) => {
    const callback = args.at(-1)
    const known = handles.get(callback) ?? new Map<string, BindingHandle>()
    handles.set(callback, known)
    return { known, key: LISTS.has(name) ? '' : JSON.stringify(args.slice(0, -1)) }
  }
  const unbind = (...args: unknown[]) => {
    const { known, key } = placeOf(args)
    known.get(key)?.unbind()
    known.delete(key)
    if (known.size === 0) handles.delete(args.at(-1))
  }
  return {
    [name]: (...args: unknown[]) => {
      if (typeof args.at(-1) !== 'function') return
      const { known, key } = placeOf(args)
      if (known.has(key) && !LISTS.has(name)) return
      known.get(key)?.unbind()
      known.set(key, bind(...args))
    },
    [`un${name}`]: unbind,
  }
}
