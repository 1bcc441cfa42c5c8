import { requestJson } from '@/lib/api/requestJson'
import { getAnalyticsSessionId } from '@/lib/platform/analyticsSession'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'

interface LandingView {
  eventId: string
  meetingId: string
  source: 'register_page' | 'event_landing'
  metadata?: object
}

/** Counts a visit to an event's page, once for each tab. A failure is nobody's concern. */
export function trackLandingView({ eventId, meetingId, source, metadata = {} }: LandingView): void {
  const key = `halvo_landing_tracked_${eventId}_${meetingId}`
  if (!eventId || !meetingId || readStorageItem('sessionStorage', key)) return
  writeStorageItem('sessionStorage', key, '1')
  const body = {
    type: 'landing_view',
    event_id: eventId,
    meeting_id: meetingId,
    anonymousId: getAnalyticsSessionId(),
    source,
    metadata,
  }
  // With the token of whoever is signed in: an event's own team is not counted.
  requestJson('/functions/analytics-event', { method: 'POST', body }).catch(() => {})
}
