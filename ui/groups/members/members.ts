import { keepPreviousData, useInfiniteQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useRef, useState } from 'react'
import { Api, type BindingHandle, type JsGroup, type JsGroupMember, type MembersCursor } from '../../../api'
import { eitherWay } from '../../../api/search'
import { groupPeer, userPeer } from '../../../app/peers/peer'
import { queryClient } from '../../kit/query'
import { fuzzyFilter } from '../../kit/text/search'

const PAGE = 40

export interface Members {
  members: readonly JsGroupMember[]
  isLoading: boolean
  isFailed: boolean
  /** Loads the next page, or tries a failed one again. */
  more: () => void
}

/** Forgets what is known of a large group's members, after one of them was changed. */
export const reloadMembers = (gid: number): Promise<void> => queryClient.invalidateQueries({ queryKey: ['groupMembers', gid] })

/**
 * The members of a group that a search finds. Small groups know theirs; those of large ones come page by page, and the service
 * searches them until all are here.
 */
export function useMembers(group: JsGroup, search: string): Members {
  const { id: gid, asyncMembers, membersCount } = group
  const query = search.trim()
  // Those of a group that nobody has opened on this device aren't here yet.
  useEffect(() => Api.onUserVisible(groupPeer(gid)), [gid])
  const all = usePages(gid, '', asyncMembers)
  const isWhole = !asyncMembers || (all.isSuccess && !all.hasNextPage)
  const found = usePages(gid, query, !isWhole && query !== '')
  const pages = isWhole || query === '' ? all : found

  const firstCount = useRef(membersCount)
  useEffect(() => {
    if (firstCount.current === membersCount) return
    firstCount.current = membersCount
    void reloadMembers(gid)
  }, [gid, membersCount])

  const known = asyncMembers ? pages.data : group.members
  const members = useMemo(() => {
    const list = known ?? []
    return isWhole && query ? fuzzyFilter(query, list, ({ peerInfo }) => [eitherWay(peerInfo.title), peerInfo.userName]) : list
  }, [known, isWhole, query])
  return {
    members,
    isLoading: asyncMembers && pages.isFetching,
    isFailed: asyncMembers && pages.isError,
    more: () => {
      if (asyncMembers && !pages.isFetching && (pages.hasNextPage || pages.isError)) void pages.fetchNextPage()
    },
  }
}

const usePages = (gid: number, query: string, enabled: boolean) =>
  useInfiniteQuery({
    queryKey: ['groupMembers', gid, query],
    queryFn: ({ pageParam }) => Api.loadMembers(gid, PAGE, pageParam, query || null, []),
    initialPageParam: null as MembersCursor | null,
    getNextPageParam: ({ next }) => next,
    // A page may repeat somebody who moved up while it was on its way.
    select: ({ pages }) => [...new Map(pages.flatMap(({ members }) => members).map((one) => [one.peerInfo.peer.id, one])).values()],
    placeholderData: keepPreviousData,
    staleTime: 0,
    enabled,
  })

/** Who of these people was online when they came into the list. Who comes or goes later moves no row under somebody's thumb. */
export function useOnline(uids: readonly number[]): ReadonlySet<number> {
  const [online, setOnline] = useState<ReadonlySet<number>>(new Set())
  const bound = useRef(new Map<number, BindingHandle>())
  useEffect(() => {
    const wanted = new Set(uids)
    for (const [uid, handle] of bound.current) {
      if (wanted.has(uid)) continue
      handle.unbind()
      bound.current.delete(uid)
    }
    for (const uid of wanted) {
      if (bound.current.has(uid)) continue
      Api.onUserVisible(userPeer(uid))
      let isKnown = false
      const handle = Api.bindUserOnline(uid, (value) => {
        if (isKnown) return
        isKnown = Boolean(value)
        setOnline((before) => {
          const isOnline = Boolean(value?.isOnline)
          if (before.has(uid) === isOnline) return before
          const next = new Set(before)
          if (isOnline) next.add(uid)
          else next.delete(uid)
          return next
        })
      })
      bound.current.set(uid, handle)
    }
  }, [uids])
  useEffect(() => {
    const handles = bound.current
    return () => {
      for (const handle of handles.values()) handle.unbind()
      handles.clear()
    }
  }, [])
  return online
}

/** Those who are online stand first; otherwise the order stays. */
export const onlineFirst = (members: readonly JsGroupMember[], online: ReadonlySet<number>): JsGroupMember[] => {
  const isHere = (member: JsGroupMember) => online.has(member.peerInfo.peer.id)
  return [...members.filter(isHere), ...members.filter((member) => !isHere(member))]
}
