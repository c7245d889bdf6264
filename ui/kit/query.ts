import { QueryClient } from '@tanstack/react-query'

/**
 * Answers that several parts of the screen ask for. Two that ask at once share one request. Most are stored on this device, and the engine
 * waits for a connection by itself: they are asked for without one, too.
 */
export const queryClient = new QueryClient({ defaultOptions: { queries: { staleTime: 300_000, retry: 1, networkMode: 'always' } } })
