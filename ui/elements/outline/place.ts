import { useEffect, useMemo } from 'react'
import { useLocation } from 'react-router'
import { takeDraft } from '../../../app/chat/drafts'
import type { UiPeer } from '../../../app/peers/peer'
import { tellDeleted } from '../../../app/refusals'
import { useNavigateKeepSearch } from '../../kit/hooks/router'

/** Where somebody is inside a group's outline. */
export interface Place {
  /** "students", "results". */
  tab?: string
  studentId?: number
  sectionId?: string
  /** The kind of the open item. */
  kind?: string
  itemId?: string
}

const GROUP = /^(.*?\/g-?\d+)(?:\/(.*?))?\/*$/

/** Reads "…/g5/students/7/section/12/lesson/34". `base` is the group's own address. What it can't read is the top level. */
export function readPlace(pathname: string): { base: string; place: Place } {
  const [, base = pathname, rest = ''] = GROUP.exec(pathname) ?? []
  const parts = rest.split('/').filter(Boolean)
  const place: Place = {}
  while (parts.length > 0) {
    const name = parts.shift()!
    const id = /^-?\d+$/.test(parts[0] ?? '') ? parts.shift() : undefined
    if (name === 'students' || name === 'results') {
      place.tab = name
      if (id) place.studentId = Number(id)
    } else if (!id) break
    else if (name === 'section') place.sectionId = id
    else {
      place.kind = name
      place.itemId = id
    }
  }
  return { base, place }
}

export function pathOf(base: string, { tab, studentId, sectionId, kind, itemId }: Place): string {
  const parts = [base]
  if (studentId !== undefined) parts.push('students', String(studentId))
  else if (tab) parts.push(tab)
  if (sectionId) parts.push('section', sectionId)
  if (kind && itemId) parts.push(kind, itemId)
  return parts.join('/')
}

/** Where one is, and how to go elsewhere in the same group. */
export function usePlace(): Place & { go: (place: Place, options?: { replace?: boolean }) => void } {
  const { pathname } = useLocation()
  const navigate = useNavigateKeepSearch()
  return useMemo(() => {
    const { base, place } = readPlace(pathname)
    return { ...place, go: (next, options) => navigate(pathOf(base, next), options) }
  }, [pathname, navigate])
}

/** News may still bring what the address names. */
const PATIENCE = 2000

/**
 * Leads back to the top level from an address that names nothing, as after a deletion. What somebody was writing there, for
 * everybody or not, stays in sight.
 */
export function useWayBack(peer: UiPeer, isMissing: boolean, isPublic: boolean): void {
  const { go, itemId, studentId } = usePlace()
  useEffect(() => {
    if (!isMissing) return
    const timer = setTimeout(() => {
      go({}, { replace: true })
      if (itemId) tellDeleted(takeDraft({ peer, parentId: itemId, isPublic, receiverId: studentId ?? null }))
    }, PATIENCE)
    return () => clearTimeout(timer)
  }, [peer, isMissing, isPublic, itemId, studentId, go])
}
