import type { BindingHandle } from '../../api'
import { logError, logWarning } from '../runtime/log'

const TAG = 'Bindings'

/** Stands between the engine and a callback of the interface, whose errors are its own. */
export const guarded =
  <Args extends readonly unknown[]>(callback: (...args: Args) => void) =>
  (...args: Args): void => {
    try {
      callback(...args)
    } catch (failure) {
      logError(TAG, failure)
    }
  }

/** Starts a binding and gives the handle that ends it. `start` comes to the function that takes the callback away again. */
export function createBindings<Args extends readonly unknown[]>(
  callback: (...args: Args) => void,
  start: (deliver: (...args: Args) => void) => () => void,
): BindingHandle {
  let isActive = true
  const deliver = guarded(callback)
  const end = start((...args) => {
    if (isActive) deliver(...args)
    else logWarning(TAG, "You're trying to emit new data to inactive callback!")
  })
  return {
    unbind() {
      if (!isActive) return
      isActive = false
      end()
    },
  }
}

/** A value in the interface's form: made when it is asked for, made anew and delivered when what it shows has changed. */
export class JsBoundValue<Value> {
  private readonly callbacks = new Set<(value: Value) => void>()
  private made: { readonly value: Value; readonly record: unknown } | null = null

  /** `record`: what the value is made from. Another one makes the value old even before its change was told. */
  constructor(
    private readonly make: () => Value,
    private readonly record: () => unknown = () => null,
  ) {}

  get(): Value {
    const record = this.record()
    if (!this.made || this.made.record !== record) this.made = { value: this.make(), record }
    return this.made.value
  }

  readonly changed = (): void => {
    this.made = null
    if (this.callbacks.size === 0) return
    const value = this.get()
    for (const callback of [...this.callbacks]) if (this.callbacks.has(callback)) callback(value)
  }

  /** The first delivery happens inside the call. */
  subscribe(callback: (value: Value) => void): () => void {
    this.callbacks.add(callback)
    callback(this.get())
    return () => this.callbacks.delete(callback)
  }
}
