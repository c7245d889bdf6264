import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { Api, type PlaceholderColor } from '../../../api'
import { groupPath } from '../../../app/peers/routes'
import { PeerAvatar } from '../../kit/components/PeerAvatar'
import { useNavigateKeepSearch } from '../../kit/hooks/router'

interface Found {
  title: string
  avatar: string | null
  placeholder: PlaceholderColor | null
  path: string
}

async function findUser(key: string): Promise<Found | null> {
  const user = Api.getUser(Number(key.slice(1)))
  return user && { title: user.completeName, avatar: user.avatar, placeholder: user.placeholder, path: `/im/${key}` }
}

async function findByName(name: string): Promise<Found | null> {
  // Phones write the first letter large, and nobody has a name that differs in that alone.
  const wanted = name.toLowerCase()
  const found = (await Api.findPeers(name)).find(({ peerInfo }) => peerInfo.userName?.toLowerCase() === wanted)
  if (!found) return null
  const { peer } = found.peerInfo
  const group = peer.type === 'group' ? (Api.getGroup(peer.id) ?? (await Api.loadAndGetGroup(peer.id))) : null
  return { ...found.peerInfo, path: group ? groupPath(group) : `/im/${peer.key}` }
}

/** "@name" in a text: whoever has that name, and the way to them. Plain text while nobody is known by it. */
export function MentionChip({
  name,
  user,
  children,
}: {
  name: string
  /** Whoever is called by his whole name is known. */
  user: string | undefined
  children: ReactNode
}) {
  const { data } = useQuery({ queryKey: ['mention', user ?? name], queryFn: () => (user ? findUser(user) : findByName(name)) })
  const navigate = useNavigateKeepSearch()
  if (!data) return children
  return (
    <button
      type="button"
      dir={user ? 'auto' : 'ltr'}
      onClick={(event) => {
        event.stopPropagation()
        navigate(data.path)
      }}
      className="mx-px inline-flex select-text items-center gap-1 rounded-full bg-[color-mix(in_oklab,var(--link)_12%,transparent)] ps-0.5 pe-1.5 align-bottom text-(--link) [unicode-bidi:isolate] hover:bg-[color-mix(in_oklab,var(--link)_20%,transparent)]"
    >
      <PeerAvatar size="xxxxs" src={data.avatar} placeholder={data.placeholder ?? 'empty'} name={data.title} />
      {children}
    </button>
  )
}
