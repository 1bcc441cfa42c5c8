import { EngagementTracker } from '@/audience/engagement/EngagementTracker'
import { createStillWanted } from '@/lib/async/stillWanted'
import { chatOf } from '../panels/chat/chatOf'
import { service } from '../places/service'
import { reactionsOf } from '../reactions/StudioReactions'
import { heldEventOf } from '../session/heldEvent'
import type { Studio } from '../state/Studio'
import { watch } from '../state/watch'

const COUNTER_OF = {
  'message-sent': 'chat_messages',
  'reaction-given': 'reactions_given',
  'reaction-received': 'reactions_received',
} as const

/** Counts how much this person takes part in an event, until the signal aborts. */
function countIn(studio: Studio, eventId: string, signal: AbortSignal) {
  const tracker = new EngagementTracker(eventId)
  tracker.start(() => !studio.media.get().joined || studio.media.get().isMuted, signal)
  const count = (kind: keyof typeof COUNTER_OF) => tracker.count(COUNTER_OF[kind])
  for (const { activity } of [chatOf(studio), reactionsOf(studio)])
    signal.addEventListener('abort', activity.subscribe(count))
}

/** People may stay for the room's next event, which is then counted by itself. */
export default service((studio, signal) => {
  const held = heldEventOf(studio)
  const events = createStillWanted(signal)
  const onEvent = (eventId: string) => {
    const stay = events.begin()
    if (/^[\da-f]{24}$/.test(eventId)) countIn(studio, eventId, stay)
  }
  // The page's address may name an earlier event, so the room's answer comes first.
  void held.ask().then(() => watch(held, (eventId) => eventId, onEvent, signal))
})
