import { useUser } from '../../app/peers/live'
import { Avatar, type AvatarProps } from '../kit/components/Avatar'
import { useEntity } from '../kit/hooks/entities'
import { EmojiText } from '../kit/text/EmojiText'

/** Somebody who may have left the group, and then has to be loaded first. */
export function usePerson(uid: number) {
  const user = useUser(uid)
  const { data } = useEntity(uid, 'user', !user)
  return user ?? data
}

export function PersonPicture({ uid, size }: { uid: number; size: AvatarProps['size'] }) {
  const person = usePerson(uid)
  return <Avatar size={size} src={person?.avatar} name={person?.completeName ?? ''} placeholder={person?.placeholder ?? 'blue'} />
}

export const PersonName = ({ uid }: { uid: number }) => <EmojiText text={usePerson(uid)?.completeName ?? ''} />
