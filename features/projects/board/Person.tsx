import { Avatar, type AvatarProps } from '../../../ui/kit/components/Avatar'
import { useEntity } from '../../../ui/kit/hooks/entities'

/** The picture of somebody who has a part in a task. */
export function PersonAvatar({ uid, size = 'xs', ...rest }: { uid: number } & Pick<AvatarProps, 'size' | 'className'>) {
  const { data } = useEntity(uid, 'user')
  return (
    <Avatar
      {...rest}
      size={size}
      src={data?.avatar}
      name={data?.completeName}
      placeholder={data?.placeholder ?? 'empty'}
      title={data?.completeName}
      data-testid={`assignee-${uid}`}
    />
  )
}
