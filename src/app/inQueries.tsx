import { QueryClientProvider } from '@tanstack/react-query'
import type { ComponentType } from 'react'
import { queryClient } from './queryClient'

/** Gives a page the cache of what the API answered. All of them share one. */
export function inQueries<Props extends object>(Page: ComponentType<Props>): ComponentType<Props> {
  return function PageInQueries(props: Props) {
    return (
      <QueryClientProvider client={queryClient}>
        <Page {...props} />
      </QueryClientProvider>
    )
  }
}
