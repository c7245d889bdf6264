import { useCallback } from 'react'
import { useLocation, useNavigate } from 'react-router'

/** The query string stays; what the new path says itself comes over it. */
function withSearch(path: string, search: string): string {
  const [place, own] = path.split('?')
  if (!own) return path + search
  const query = new URLSearchParams(search)
  for (const [key, value] of new URLSearchParams(own)) query.set(key, value)
  return `${place}?${query}`
}

/** Navigates and keeps the query string, which holds the chosen category. */
export function useNavigateKeepSearch(): (path: string, options?: { replace?: boolean }) => void {
  const navigate = useNavigate()
  const { search } = useLocation()
  return useCallback((path, options) => void navigate(withSearch(path, search), options), [navigate, search])
}
