import type { JsError } from '../../api'
import type { Modules } from '../modules/container/modules'
import { DeadLetter } from '../runtime/actors/system'
import { asError, logDebug, logError } from '../runtime/log'
import { RpcException } from '../runtime/net/broker'

const TAG = 'JsMessenger'

export const errorTag = (failure: unknown): string => (failure instanceof RpcException ? failure.tag : 'INTERNAL_ERROR')
export const toJsError = (failure: unknown): JsError => ({ tag: errorTag(failure), message: asError(failure).message })

/** The modules of the account. Throws while nobody is logged in. */
export function account(modules: Modules): Modules {
  if (!modules.hasAccount) throw new Error('Nobody is logged in')
  return modules
}

export type Run = <Args extends readonly unknown[], Result>(
  name: string,
  action: (modules: Modules, ...args: Args) => Result | Promise<Result>,
  ...args: Args
) => Promise<Result>

/**
 * Runs what an operation promises: every failure reaches the interface as a `JsError`. Arguments that have to be read first stand behind
 * the action, so that a bad one throws at once: `run('addLike', ({ messages }, to, id) => …, fromJsPeer(peer), long(rid))`.
 */
export const runner =
  (modules: Modules): Run =>
  async (name, action, ...args) => {
    try {
      const result = await action(account(modules), ...args)
      logDebug(TAG, `${name}:result`)
      return result
    } catch (failure) {
      // The engine has stopped, for another tab or a new start. Nobody has refused anything: it ends never, as a request without an answer.
      if (failure instanceof DeadLetter && modules.system.isStopped) return new Promise<never>(() => {})
      logDebug(TAG, `${name}:error`)
      // What the service refused stands in the log already.
      if (!(failure instanceof RpcException)) logError(TAG, failure)
      throw toJsError(failure)
    }
  }

/** For operations that promise null, for no better reason than that their callers have always had it. */
export const nothing = (): null => null
