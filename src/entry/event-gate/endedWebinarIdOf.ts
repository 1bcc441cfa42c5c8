import { firstText } from '@protocol/fields'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { fieldsOf, type EventLike } from '@/public/model/eventFields'

/**
 * The event's id if it has ended, else empty. Its hosts may open the room again; everybody else is
 * led to the replay.
 */
export function endedWebinarIdOf(event: EventLike, eventId: string): string {
  if (!event || !computeEventPageState(event).is_ended) return ''
  return firstText(fieldsOf(event), 'registration_target_id', 'registrationTargetId', 'id', '_id') || eventId
}
