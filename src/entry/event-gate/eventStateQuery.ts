import { queryOptions } from '@tanstack/react-query'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { retryEventPageQuery } from '@/public/model/event-state/eventPageQuery'

/** How an event stands, with its title and times. Pages on the way into it share one answer. */
export const eventStateQuery = (eventId: string) =>
  queryOptions({
    queryKey: ['event-join-lifecycle', eventId],
    queryFn: async ({ signal }): Promise<object> => {
      const event = await webinarsApi.getPublic(eventId, { stateOnly: true, asHost: true, signal })
      if (!event) throw new Error('The answer holds no event')
      return event
    },
    retry: retryEventPageQuery,
  })
