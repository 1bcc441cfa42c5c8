/** Options of queries that are asked once for each visit or dialog, and never kept for the next. */
export const ASKED_ONCE = {
  retry: false,
  gcTime: 0,
  staleTime: Number.POSITIVE_INFINITY,
  refetchOnMount: 'always',
  refetchOnReconnect: false,
} as const
