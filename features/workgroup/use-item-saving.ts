import { useState } from 'react'
import type { UiPeer } from '../../app/peers/peer'
import { useHandingOver } from '../../ui/elements/use-saving'
import { work } from './items'

type Kind = Parameters<typeof work.add>[1]

/** Sends a new item whole, and of a stored one what was changed. From the first try on, the fields tell what is wrong. */
export function useItemSaving(peer: UiPeer, kind: Kind, rid: string | undefined, onClose: () => void) {
  const [wasTried, setTried] = useState(false)
  const handOver = useHandingOver(onClose)
  return {
    wasTried,
    /** `seen`: the changed fields as they were before. */
    submit: (isRight: boolean, fields: object, changes: object, seen?: object) => {
      setTried(true)
      if (!isRight) return
      if (!rid) handOver(work.add(peer, kind, fields).sent)
      else handOver(Object.keys(changes).length > 0 ? work.change(peer, kind, rid, changes, seen && { seen }) : undefined)
    },
  }
}
