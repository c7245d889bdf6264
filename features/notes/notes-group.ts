import { Api, type JsGroup } from '../../api'
import { whenOnline } from '../../app/account/online'
import { conversations } from '../../app/chat/dialogs'
import { loadWhole } from '../../app/history/load-status'
import { groupPeer, type UiPeer } from '../../app/peers/peer'
import { createValue, useStore } from '../../app/state'

// One group holds a person's notes on all devices. Nobody else belongs to it, and the list of conversations leaves it out.

type Found = { state: 'searching' } | { state: 'failed' } | { state: 'found'; peer: UiPeer }

const store = createValue<Found>({ state: 'searching' })

/**
 * The oldest of those that stand in no network: two devices may have made one each. One with other people in it was made by somebody who
 * wants to read along.
 */
export function chooseNotesGroup<Group extends Pick<JsGroup, 'id' | 'parentId' | 'membersCount'>>(groups: readonly Group[]): Group | null {
  const own = groups.filter(({ membersCount }) => Number(membersCount) <= 1)
  return own.length === 1 ? own[0]! : (own.filter(({ parentId }) => !parentId).sort((a, b) => a.id - b.id)[0] ?? null)
}

const GROUPS_COME_WITHIN = 3000

let isSearching = false

async function find(): Promise<void> {
  const known = () => chooseNotesGroup(Api.getGroupsByType('note'))
  let group = known()
  if (!group && !conversations.getState()?.size) {
    // Right after a login the groups are still on their way, the one with the notes perhaps among them.
    await new Promise((resolve) => setTimeout(resolve, GROUPS_COME_WITHIN))
    group = known()
  }
  if (!group) {
    // Another device may have made it meanwhile.
    await whenOnline()
    group = known()
  }
  if (!group) {
    await Api.createGroup('Notes', null, [], 'note', null, [])
    group = known()
  }
  if (!group) throw new Error('There is no group for notes')
  store.set({ state: 'found', peer: groupPeer(group.id) })
}

/** Finds the group of notes, or makes it with the first note in sight. Never twice at once, or there would be two. */
export function findNotesGroup(): void {
  if (store.getState().state === 'failed') store.set({ state: 'searching' })
  if (isSearching) return
  isSearching = true
  void find()
    .catch((error) => {
      console.error('The group of notes was neither found nor made', error)
      store.set({ state: 'failed' })
    })
    .finally(() => {
      isSearching = false
    })
}

export const useNoteGroup = (): Found => useStore(store)

/** Fetches what other devices have written. What is here already shows meanwhile. */
export const loadNotes = (peer: UiPeer): void => void loadWhole(peer).catch((error) => console.warn('The notes could not be loaded', error))
