import { useEffect, useMemo, useReducer, useState } from 'react'
import { Api, type JsGroup } from '../../../api'
import { UpdateHeaderKey } from '../../../api/headers'
import { ClosedGroupsStore } from '../../../app/frame/join'
import { groupStore } from '../../../app/peers/live'
import { useStore } from '../../../app/state'
import { useUpdates } from '../../kit/hooks/updates'
import { isOffered } from './rows'

const NONE: readonly JsGroup[] = []

/**
 * The groups of a network that the user may join. They come as soon as they are opened to it, and go when they are closed or
 * deleted.
 */
export function useOffered(parentId: number | null): readonly JsGroup[] {
  const closed = useStore(ClosedGroupsStore)
  const [changes, change] = useReducer((count: number) => count + 1, 0)
  const known = parentId === null ? NONE : Api.getGroupsByParentId(parentId)
  const [opened, open] = useState<readonly number[]>([])
  useUpdates({ [UpdateHeaderKey.GROUP_ACCESS_IN_PARENT_CHANGED]: ({ groupId }) => open((others) => [...others, Number(groupId)]) })
  const ids = [...new Set([...known.flatMap(({ id, isMember }) => (isMember ? [] : id)), ...opened])].join()
  useEffect(() => {
    const ends = ids ? ids.split(',').map((id) => groupStore(Number(id)).subscribe(change)) : []
    return () => {
      for (const end of ends) end()
    }
  }, [ids])
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each change
  return useMemo(() => {
    // The engine's list may be a second old.
    const groups = ids ? ids.split(',').flatMap((id) => Api.getGroup(Number(id)) ?? []) : []
    return groups.filter((group) => group.parentId === parentId && !closed.has(group.id) && isOffered(group))
  }, [parentId, ids, closed, changes])
}
