import type { JsContact, JsPeerInfo, JsUser } from '../../../api'
import { useKept } from '../../kit/components/fields/draft'
import type { PickablePeer } from '../../kit/components/fields/PeoplePicker'

export interface Selection {
  /** The chosen ones, the latest first. */
  chosen: readonly PickablePeer[]
  has: (key: string) => boolean
  /** Choosing another one replaces the first where only one may be chosen. */
  toggle: (person: PickablePeer) => void
  set: (chosen: readonly PickablePeer[]) => void
}

export function useSelection(first: readonly PickablePeer[] = [], isSingle = false): Selection {
  const [chosen, set] = useKept('selection', first)
  return {
    chosen,
    has: (key) => chosen.some((one) => one.key === key),
    toggle: (person) =>
      set((before) => {
        const others = before.filter(({ key }) => key !== person.key)
        if (others.length < before.length) return others
        return isSingle ? [person] : [person, ...before]
      }),
    set,
  }
}

/** What a chip has room for: the first word, or the beginning of the name where that word is short. */
export function shortName(name: string): string {
  const [word = ''] = name.split(/\s/)
  if ([...word].length >= 5) return word
  const letters = [...name]
  // The dots need the room of the last letters.
  return letters.length > 11 ? `${letters.slice(0, 8).join('')}...` : name
}

export const personOfContact = ({ uid, completeName, avatar, placeholder }: JsContact): PickablePeer => ({
  key: `u${uid}`,
  title: completeName,
  avatar,
  placeholder,
})

export const personOfUser = ({ id, completeName, avatar, placeholder }: JsUser): PickablePeer => ({
  key: `u${id}`,
  title: completeName,
  avatar,
  placeholder,
})

export const personOfPeer = ({ peer, title, avatar, placeholder }: JsPeerInfo): PickablePeer => ({
  key: peer.key,
  title,
  avatar,
  placeholder,
})

export const idOf = (person: PickablePeer): number => Number(person.key.slice(1))
