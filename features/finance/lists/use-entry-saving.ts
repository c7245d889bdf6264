import type { UiPeer } from '../../../app/peers/peer'
import { addEntry, changeEntry } from '../book'
import { useSaving } from '../use-saving'

/** Writes a category, source or tag: a new one whole, of a stored one what was changed. */
export function useEntrySaving(peer: UiPeer, kind: 'admin_tag' | 'admin_source', rid: string | undefined, onClose: () => void) {
  const { isBusy, save } = useSaving(onClose)
  return {
    isBusy,
    save: (fields: { title: string }, changes: object) => {
      if (rid) {
        void save(() => (Object.keys(changes).length > 0 ? changeEntry(peer, kind, rid, changes) : undefined))
        return
      }
      // They are listed in the order in which they were made.
      addEntry(peer, kind, { ...fields, title: fields.title.trim(), sort_key: String(Date.now()) })
      onClose()
    },
  }
}
