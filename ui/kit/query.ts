import { QueryClient } from '@tanstack/react-query'

/** Answers that several parts of the screen ask for. Two that ask at once share one request. */
export const queryClient = new QueryClient({ defaultOptions: { queries: { staleTime: 300_000, retry: 1 } } })
