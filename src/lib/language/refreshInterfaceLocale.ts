import type { QueryClient } from '@tanstack/react-query'
import { apiRequest } from '@/lib/api/apiRequest'

/** Reads the workspace account again after its language was saved elsewhere: the interface follows it at once. */
export async function refreshInterfaceLocale(queryClient: QueryClient): Promise<void> {
  await queryClient.fetchQuery({
    queryKey: ['account'],
    queryFn: async () => (await apiRequest<{ data?: unknown }>('GET', '/team/account')).data ?? null,
    staleTime: 0,
  })
}
