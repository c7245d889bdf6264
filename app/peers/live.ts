import { Api, type BindingHandle, type JsGroup, type JsUser } from '../../api'
import { follow, followEach, useStore } from '../state'
import { isGroupPeer, stringToPeer, type UiPeer } from './peer'

// People and groups as they are now. Outside of components `Api.getUser` and `Api.getGroup` tell the same.

const engineReady =
  <Value>(read: () => Value, otherwise: Value) =>
  (): Value => {
    try {
      return read()
    } catch {
      return otherwise // the engine is still starting; the binding delivers once it runs
    }
  }

const nobody = follow<null>(
  () => ({ unbind() {} }),
  () => null,
)

/** The engine refuses to bind whom it doesn't know. He is followed as soon as he is loaded. */
function bindLoaded(bind: () => BindingHandle, load: () => Promise<unknown>): BindingHandle {
  try {
    return bind()
  } catch {
    let handle: BindingHandle | null = null
    let isOver = false
    load().then(
      () => {
        if (!isOver) handle = bind()
      },
      (error) => console.warn('Somebody is unknown to the service, too', error),
    )
    return {
      unbind() {
        isOver = true
        handle?.unbind()
      },
    }
  }
}

export const userStore = followEach<number, JsUser | null>((uid) =>
  follow(
    (deliver) =>
      bindLoaded(
        () => Api.bindUser(uid, deliver),
        () => Api.loadAndGetUser(uid),
      ),
    engineReady(() => Api.getUser(uid), null),
  ),
)
export const groupStore = followEach<number, JsGroup | null>((gid) =>
  follow(
    (deliver) =>
      bindLoaded(
        () => Api.bindGroup(gid, deliver),
        () => Api.loadAndGetGroup(gid),
      ),
    engineReady(() => Api.getGroup(gid), null),
  ),
)

export const useUser = (uid: number | null | undefined): JsUser | null => useStore(uid ? userStore(uid) : nobody)
export const useGroup = (gid: number | null | undefined): JsGroup | null => useStore(gid ? groupStore(gid) : nobody)

/** The own user; null while nobody is logged in. */
export const useCurrentUser = (): JsUser | null => useUser(engineReady(() => Api.getUid(), 0)())

interface Presence {
  message: string
  /** Only users are online; a group tells how many are. */
  isOnline: boolean
}

const presence = followEach<string, Presence | null>((key) => {
  const peer = stringToPeer(key)
  return follow<Presence | null>(
    (deliver) => {
      // Without this the engine doesn't learn whether the user is online.
      Api.onUserVisible(peer)
      return isGroupPeer(peer)
        ? Api.bindGroupOnline(peer.id, (value) => deliver(value && { message: value.message, isOnline: value.online > 0 }))
        : Api.bindUserOnline(peer.id, deliver)
    },
    () => null,
  )
})

/** "last seen at 12:30", "12 members, 3 online": ready to show; null while unknown. */
export const usePresence = (peer: UiPeer | null | undefined): Presence | null => useStore(peer ? presence(peer.key) : nobody)

const typing = followEach<string, string | null>((key) =>
  follow<string | null>(
    (deliver) => Api.bindTyping(stringToPeer(key), ({ typing }) => deliver(typing)),
    () => null,
  ),
)

/** Who is typing in a conversation, ready to show. */
export const useTyping = (peer: UiPeer | null | undefined): string | null => useStore(peer ? typing(peer.key) : nobody)
