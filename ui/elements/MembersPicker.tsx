import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup, type JsGroupMember, type MembersCursor } from '../../api'
import { eitherWay } from '../../api/search'
import type { FieldProps } from '../kit/components/fields/field'
import { type PeoplePage, PeoplePicker, type PickablePeer } from '../kit/components/fields/PeoplePicker'
import { useUsers } from '../kit/hooks/entities'
import { closestFirst, fuzzyFilter } from '../kit/text/search'

const PAGE = 30
const TRIES = 3

/** Who has left for good has nothing more to do. */
const isHere = ({ peerInfo }: JsGroupMember): boolean => !peerInfo.isDeleted

const pickable = ({ peerInfo: { peer, title, avatar, placeholder } }: JsGroupMember): PickablePeer => ({
  key: `u${peer.id}`,
  title,
  avatar,
  placeholder,
})

async function loadPage(gid: number, search: string, cursor: unknown): Promise<PeoplePage> {
  for (let attempt = 1; ; attempt++) {
    try {
      const { members, next } = await Api.loadMembers(gid, PAGE, cursor as MembersCursor | null, search.trim() || null, [])
      return { peers: members.filter(isHere).map(pickable), next: members.length > 0 ? next : null }
    } catch (error) {
      if (attempt === TRIES) throw error
    }
  }
}

/** Some of a group's members. Small groups know theirs; those of large ones are loaded while the list is scrolled. */
export function MembersPicker({
  group,
  value,
  onChange,
  without = [],
  height,
  ...props
}: FieldProps<readonly number[]> & {
  group: JsGroup
  /** Members who aren't offered. */
  without?: readonly number[]
  /** Without one the list fills its place. */
  height?: number
}) {
  const intl = useIntl()
  const [hasFailed, setFailed] = useState(false)
  const chosen = useUsers({ ids: value })
  const hidden = new Set(without.map((uid) => `u${uid}`))
  const offered = ({ peers, next }: PeoplePage) => ({ peers: peers.filter(({ key }) => !hidden.has(key)), next })
  const load = async (search: string, cursor: unknown): Promise<PeoplePage> => {
    setFailed(false)
    if (!group.asyncMembers) {
      const all = group.members.filter(isHere)
      const found = search.trim()
        ? closestFirst(
            search,
            fuzzyFilter(search, all, ({ peerInfo }) => [eitherWay(peerInfo.title), peerInfo.userName]),
            ({ peerInfo }) => peerInfo.title,
          )
        : all
      return offered({ peers: found.map(pickable), next: null })
    }
    try {
      return offered(await loadPage(group.id, search, cursor))
    } catch (error) {
      setFailed(true)
      throw error
    }
  }
  return (
    <PeoplePicker
      {...props}
      load={load}
      value={chosen.map(({ id, completeName, avatar, placeholder }) => ({ key: `u${id}`, title: completeName, avatar, placeholder }))}
      onChange={(people) => {
        const known = new Set(chosen.map(({ id }) => id))
        const picked = people.map(({ key }) => Number(key.slice(1)))
        // Somebody who couldn't be loaded isn't shown, but stays.
        onChange([...value.filter((id) => !known.has(id) || picked.includes(id)), ...picked.filter((id) => !value.includes(id))])
      }}
      error={hasFailed ? intl.formatMessage({ id: 'modals.MeetingInviteMemberModal.errorLoadingMembers' }) : null}
      showError
      {...(height && { height, className: 'flex-none' })}
    />
  )
}
