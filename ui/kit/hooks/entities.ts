import { useQueries, useQuery } from '@tanstack/react-query'
import { Api, type JsGroup, type JsUser } from '../../../api'

const load = {
  user: async (id: number) => Api.getUser(id) ?? (await Api.loadAndGetUser(id)),
  group: async (id: number) => Api.getGroup(id) ?? (await Api.loadAndGetGroup(id)),
}

interface Entity<Value> {
  data: Value | null
  isLoading: boolean
  error: Error | null
}

/** A user or group that may have to be loaded first. For those that are stored, `useUser` and `useGroup` follow every change. */
export function useEntity(id: number, type: 'user', enabled?: boolean): Entity<JsUser>
export function useEntity(id: number, type: 'group', enabled?: boolean): Entity<JsGroup>
export function useEntity(id: number, type: 'user' | 'group', enabled = true): Entity<JsUser | JsGroup> {
  const { data, isLoading, error } = useQuery<JsUser | JsGroup>({
    queryKey: ['entity', type, id],
    queryFn: () => {
      if (!Object.hasOwn(load, type)) throw new Error(`Unsupported entity type: ${type}`)
      return load[type](id)
    },
    refetchOnWindowFocus: 'always',
    enabled,
  })
  return { data: data ?? null, isLoading, error }
}

/** Items of others may name any number of people. Nobody looks at more. */
const MOST_USERS = 1000

/** Those of the users that are there, in the order of their ids; the others follow when they have come. */
export const useUsers = ({ ids = [], most = MOST_USERS }: { ids?: readonly number[]; most?: number }): JsUser[] =>
  useQueries({
    // People are renamed, and leave. Whoever is stored costs no request.
    queries: ids.slice(0, most).map((id) => ({ queryKey: ['entity', 'user', id], queryFn: () => load.user(id), staleTime: 0 })),
    combine: (results) => results.flatMap(({ data }) => (data ? [data] : [])),
  })

export interface VerifiedInfo {
  isVerified: boolean
  isTickHide: boolean
  showTick: boolean
}

/** Whether a person's identity was checked, and whether they show the mark of it. */
export function getVerifiedInfo(user: Pick<JsUser, 'verifiedInfo'> | null | undefined): VerifiedInfo {
  let info: { date?: unknown; isTickHide?: unknown } = {}
  try {
    info = JSON.parse(user?.verifiedInfo || '{}') ?? {}
  } catch (error) {
    console.warn('A verification record is unreadable', error)
  }
  const isVerified = Boolean(info.date)
  const isTickHide = Boolean(info.isTickHide)
  return { isVerified, isTickHide, showTick: isVerified && !isTickHide }
}
