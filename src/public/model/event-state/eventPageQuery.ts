import { fieldsOf, type EventLike } from '../eventFields'

/** How all public pages of an event ask the server, as options of their queries. */

const OFTEN_MS = 15_000
const SELDOM_MS = 60_000

/** Whether a failed load says that the event does not exist. */
export const isGone = (error: unknown): boolean =>
  [404, 410].includes(Number(fieldsOf(error as EventLike).status))

/** A failed load is tried once more, unless the event does not exist. */
export const retryEventPageQuery = (failures: number, error: unknown): boolean =>
  failures < 1 && !isGone(error)

/** When to load an event's page again; false once nothing can change any more. */
export function eventPageRefetchInterval(query: {
  state: { error: unknown; data: unknown }
}): number | false {
  const { error, data } = query.state
  if (error) return isGone(error) ? false : SELDOM_MS
  const event = fieldsOf(data as EventLike)
  const isCancelled = event.status === 'cancelled' || event.status === 'canceled'
  if (isCancelled && !event.page_unavailable) return false
  return event.replay_status === 'ready' ? SELDOM_MS : OFTEN_MS
}
