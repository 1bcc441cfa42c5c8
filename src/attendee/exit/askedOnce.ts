/** Options of the exit page's queries: asked once for each visit, also without a network, and never kept for the next. */
export const ASKED_ONCE = {
  retry: false,
  gcTime: 0,
  staleTime: Number.POSITIVE_INFINITY,
  refetchOnMount: 'always',
  networkMode: 'always',
} as const
