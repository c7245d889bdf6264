import { QueryClient } from '@tanstack/react-query'

/** What the screens ask the service for, once for all who ask. A failed question is asked again by the person, not by itself. */
export const queryClient = new QueryClient({ defaultOptions: { queries: { retry: false }, mutations: { retry: false } } })
