import { useState } from 'react'
import { reopenModal } from '../../app/modals/reopen'
import { tell } from '../../app/notices'
import type { UiPeer } from '../../app/peers/peer'
import { work } from './items'

const DIALOGS = {
  task: 'workgroupTaskAddOrUpdate',
  transaction: 'workgroupTransactionAddOrUpdate',
  time_track: 'workgroupTimeTrackAddOrUpdate',
} as const

/**
 * Sends a new item whole, and of a stored one what was changed; the dialog closes at once. What the service refuses is open again with
 * all that was `typed`. From the first try on, the fields tell what is wrong.
 */
export function useItemSaving(peer: UiPeer, kind: keyof typeof DIALOGS, rid: string | undefined, onClose: () => void, typed: object) {
  const [wasTried, setTried] = useState(false)
  return {
    wasTried,
    submit: (isRight: boolean, fields: object, changes: object) => {
      setTried(true)
      if (!isRight) return
      onClose()
      const again = (error: unknown) => {
        console.error('An item of a workgroup was refused', error)
        tell('message.notSent')
        reopenModal(DIALOGS[kind], { peer, draft: typed, ...(rid && { rid }) })
      }
      if (!rid) work.add(peer, kind, fields).sent.catch(again)
      else if (Object.keys(changes).length > 0) work.change(peer, kind, rid, changes).catch(again)
    },
  }
}
