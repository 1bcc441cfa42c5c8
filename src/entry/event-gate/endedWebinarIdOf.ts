import { firstText } from '@protocol/fields'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { fieldsOf, type EventLike } from '@/public/model/eventFields'

/**
 * The webinar that is over when a live page is opened for it, empty for every other event. Its hosts may open the room
 * again; everybody else goes on to its replay.
 */
export function endedWebinarIdOf(event: EventLike, eventId: string): string {
  if (!event || !computeEventPageState(event).is_ended) return ''
  return firstText(fieldsOf(event), 'registration_target_id', 'registrationTargetId', 'id', '_id') || eventId
}
