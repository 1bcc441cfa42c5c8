import { EngagementTracker } from '@/audience/engagement/EngagementTracker'
import { chatOf } from '../panels/chat/chatOf'
import { service } from '../places/service'
import { reactionsOf } from '../reactions/StudioReactions'

const COUNTER_OF = {
  'message-sent': 'chat_messages',
  'reaction-given': 'reactions_given',
  'reaction-received': 'reactions_received',
} as const

/** Counts how much this person takes part, when the session belongs to a scheduled event. */
export default service((studio, signal) => {
  const eventId = studio.entry.get().webinarId
  if (!/^[\da-f]{24}$/.test(eventId)) return
  const tracker = new EngagementTracker(eventId)
  tracker.start(() => !studio.media.get().joined || studio.media.get().isMuted, signal)
  const count = (kind: keyof typeof COUNTER_OF) => tracker.count(COUNTER_OF[kind])
  for (const { activity } of [chatOf(studio), reactionsOf(studio)])
    signal.addEventListener('abort', activity.subscribe(count))
})
