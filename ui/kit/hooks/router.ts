import { useCallback, useRef } from 'react'
import { type NavigateOptions, useLocation, useNavigate } from 'react-router'
import { hasBackSteps, leaveFor } from './layers'

/** The query string stays; what the new path says itself comes over it. */
function withSearch(path: string, search: string): string {
  const [place, own] = path.split('?')
  if (!own) return path + search
  const query = new URLSearchParams(search)
  for (const [key, value] of new URLSearchParams(own)) query.set(key, value)
  return `${place}?${query}`
}

/** Navigates and keeps the query string, which holds the chosen category. */
export function useNavigateKeepSearch(): (path: string, options?: Pick<NavigateOptions, 'replace' | 'state'>) => void {
  const navigate = useNavigate()
  const { search } = useLocation()
  return useCallback(
    (path, options) => {
      const next = withSearch(path, search)
      // A second step to the same page would cost a press of Back that does nothing.
      if (location.hash !== `#${next}`) void navigate(next, options)
    },
    [navigate, search],
  )
}

/** For buttons that lead up: on a phone, Back must not lead into what was left with them. */
export function useGoUp(): (path: string, search: string) => void {
  const navigate = useNavigate()
  const { key } = useLocation()
  const left = useRef('')
  return (path, search) => {
    if (!hasBackSteps()) return void navigate(path + search)
    // A step back takes a moment, and the second press of a double one would be another.
    if (left.current === key) return
    left.current = key
    if (!leaveFor(path)) void navigate(path + search, { replace: true })
  }
}
