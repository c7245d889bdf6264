import { wasLoggedIn } from './login'
import type { Operations } from './operations'
import { type OperationKind, operationKinds } from './operations/kinds'
import type { BindingHandle } from './types'

type Call = (...args: unknown[]) => unknown

/**
 * The object through which the interface reaches the engine. It is complete from the first moment: until
 * `applyOperations` hands over the engine, bindings and promise operations wait for it, plain calls throw, and
 * `isLoggedIn` answers from what the last run stored. Its functions never change, so they may be kept.
 */
export function createApi() {
  let engine: Partial<Record<string, Call>> | null = null
  const waiting: (() => void)[] = []

  const call = (name: string, args: unknown[]) => {
    const operation = engine?.[name]
    if (!operation) throw new Error(engine ? `The engine doesn't offer ${name}.` : `${name} was called before the engine started.`)
    return operation(...args)
  }

  const beforeStart: Record<OperationKind, (name: string, args: unknown[]) => unknown> = {
    plain: call,
    promise: (name, args) => new Promise<void>((resolve) => waiting.push(resolve)).then(() => call(name, args)),
    binding: (name, args) => {
      let handle: BindingHandle | null = null
      let isActive = true
      waiting.push(() => {
        if (!isActive) return
        handle = call(name, args) as BindingHandle // operationKinds says so, and its type checks it
        if (!isActive) handle.unbind() // its first value made the caller unbind
      })
      return {
        unbind: () => {
          if (!isActive) return
          isActive = false
          handle?.unbind()
        },
      }
    },
  }

  const operations = Object.entries(operationKinds).map(([name, kind]) => [
    name,
    (...args: unknown[]) => (engine ? call(name, args) : beforeStart[kind](name, args)),
  ])
  // The table holds exactly the names of Operations, so the object made from it has them all.
  const api = Object.fromEntries(operations) as Operations
  api.isLoggedIn = () => (engine ? (call('isLoggedIn', []) as boolean) : wasLoggedIn())

  /** Hands over the engine's operations. Whatever waited for them starts now, bindings first. */
  const applyOperations = (implementations: Partial<Operations>) => {
    engine = implementations as Partial<Record<string, Call>>
    for (const start of waiting.splice(0)) {
      try {
        start()
      } catch (error) {
        console.error('A binding from before the start of the engine failed:', error)
      }
    }
  }

  return { Api: api, applyOperations }
}

export const { Api, applyOperations } = createApi()
