/*
 * Connects callbacks of the interface to live sources: lists, single values, counters, events and
 * calls. Every method returns a handle made by `createBindings`, from a function that starts the
 * delivery and returns the one that ends it. Single values are subscribed directly, whereas lists
 * and stickers wait for a login first. The event bindings add a listener of their own to the
 * shared set and remove the same one at the end.
 */
import type { BindingHandle, BindingOperations } from '../../../api'
import type { EntityListener } from '../../modules/listeners/entity-events'
import { dialogFilter } from '../../modules/messages/dialogs/list-filter'
import { fromJsPeer, long } from '../../plain/from-plain'
import type { DisplayListSource } from '../../runtime/storage/display-list'
import { flag, optionalId } from '../args'
import type { JsBindingsModule } from '../bindings'
import { createBindings, type JsBoundValue } from '../bound-value'
import type { Core } from '../core'
import { concerns, groupType, processorKind, toEntityEvents, updateJson } from '../events'

export function bindingOperations(core: Core): BindingOperations {
  const { modules, context, state } = core
  // The bound value is looked up by the caller before this runs, so unlike `ofAccount` it does not
  // wait for a login.
  const value = <Value>(bound: JsBoundValue<Value>, callback: (value: Value) => void) =>
    createBindings(callback, (deliver) => bound.subscribe(deliver))

  /** What belongs to the account is bound as soon as there is one. */
  const ofAccount = <Value>(
    callback: (value: Value) => void,
    start: (bindings: JsBindingsModule, deliver: (value: Value) => void) => () => void,
  ): BindingHandle =>
    createBindings(callback, (deliver) => {
      // Stays null until the login; this tells the two phases of the binding apart.
      let end: (() => void) | null = null
      const cancel = core.whenLoggedIn(() => {
        // The bindings are asked for in here and not earlier, because they belong to the account
        // that has just logged in.
        end = start(core.bindings(), deliver)
      })
      // Ending before the login cancels the wait, ending after it stops the running subscription.
      // The choice is made when the function is called, not when it is created.
      return () => (end ?? cancel)()
    })

  const list = <Item, Row>(
    source: DisplayListSource<Item, Row>,
    deliver: (rows: Row[]) => void,
    filter?: Parameters<DisplayListSource<Item, Row>['subscribe']>[1],
  ) => {
    // A new function for each binding, and the same one for both calls: `unsubscribe` is told by
    // it which subscription to end, even if two bindings share a `deliver`.
    const callback = (rows: Row[]) => deliver(rows)
    source.subscribe(callback, filter)
    return () => source.unsubscribe(callback)
  }

  return {
    bindDialogs(type, parentId, isUnread, isPrivate, callback) {
      // An empty type means no kind. A kind alone gives the mode 'NONE' and leaves the choice to
      // the filter's other fields; with neither kind, parent nor flag the mode is 'HOME'. Both
      // flags together give 'PRIVATE'.
      const groupKind = type ? groupType(type) : undefined
      const parent = optionalId(parentId)
      // The last of these that is asked for decides.
      const mode = flag(isPrivate) ? 'PRIVATE' : flag(isUnread) ? 'UNREAD' : groupKind || parent !== undefined ? 'NONE' : 'HOME'
      return ofAccount(callback, ({ lists }, deliver) => {
        // Built only once there is an account, as the function around it runs after the login.
        const filter = dialogFilter(modules, { mode, groupType: groupKind, parentId: parent, includeSpecial: true })
        // A group that was moved to another place belongs there alone.
        return list(lists.dialogs, deliver, { filter, stays: (before, now) => before.parentId === now.parentId })
      })
    },
    bindAllDialogs: (callback) =>
      ofAccount(callback, ({ lists }, deliver) => list(lists.dialogs, deliver, { filter: dialogFilter(modules, { mode: 'ALL' }) })),
    bindContacts: (callback) => ofAccount(callback, ({ lists }, deliver) => list(lists.contacts, deliver)),
    bindSearch: (callback) =>
      ofAccount(callback, ({ lists }, deliver) => list(lists.search, deliver, { filter: (item) => lists.isFindable(item) })),
    // Nothing ever fills these two.
    bindGroupDialogs: (callback) =>
      createBindings(callback, (deliver) => {
        // One empty list is delivered, so the caller has an answer and need not wait for rows.
        deliver([])
        return () => {}
      }),
    // Unlike the one above, this never calls back, and ending it does nothing.
    bindChat: (_peer, callback) => createBindings(callback, () => () => {}),

    bindUser: (uid, callback) => value(core.bindings().user(uid), callback),
    bindGroup: (gid, callback) => value(core.bindings().group(gid), callback),
    bindUserOnline: (uid, callback) => value(core.bindings().userOnline(uid), callback),
    bindGroupOnline: (gid, callback) => value(core.bindings().groupOnline(gid), callback),
    bindTyping: (peer, callback) => value(core.bindings().typing(fromJsPeer(peer)), callback),
    bindStickers: (callback) => ofAccount(callback, ({ stickers }, deliver) => stickers.subscribe(deliver)),
    bindStickerPacks: (callback) => ofAccount(callback, ({ stickerPacks }, deliver) => stickerPacks.subscribe(deliver)),

    bindConnectState: (callback) => value(state.connection, callback),
    bindGlobalCounter: (callback) => value(state.counter, callback),
    bindTempGlobalCounter: (callback) => value(state.tempCounter, callback),

    bindEntityProcessor(kind, type, callback) {
      // Kind and type are translated once, outside the subscription, and then hold for every event
      // of this binding.
      const processor = processorKind(kind)
      const groupKind = type ? groupType(type) : null
      return createBindings(callback, (deliver) => {
        const listener: EntityListener = {
          onEvent(peer, event) {
            // Events of peers outside the chosen kinds are dropped first. One that passes may turn
            // into several entity events, which are delivered singly and in order.
            if (concerns(context, processor, groupKind, peer)) for (const one of toEntityEvents(context, peer, event)) deliver(one)
          },
        }
        // The listener is kept in a constant because `remove` needs the very object that was
        // added.
        modules.listeners.add(listener)
        return () => modules.listeners.remove(listener)
      })
    },
    bindUpdateProcessor: (callback) =>
      createBindings(callback, (deliver) => {
        // Has no `onEvent`, so this binding delivers updates alone, each passed through
        // `updateJson`.
        const listener: EntityListener = { onUpdate: (update) => deliver(updateJson(update)) }
        modules.listeners.add(listener)
        return () => modules.listeners.remove(listener)
      }),
    bindCall: (callId, callback) => value(core.bindings().call(long(callId)), callback),
    // What `listen` returns is handed on as the function that ends the binding.
    bindEventBus: (callback) => createBindings(callback, (deliver) => core.calls.listen(deliver)),
  }
}
