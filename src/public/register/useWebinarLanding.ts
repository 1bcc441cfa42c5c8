import { type AnyRecord, recordOf } from '@protocol/fields'
import { useTabTitle } from '@/lib/branding/useTabTitle'
import { webinarToLandingEvent } from '../model/landing/landingEvent'
import { computeLandingEventState } from '../model/landing/landingState'
import { useBrandFonts } from './useBrandFonts'

/** What a page about a webinar shows: the event, its state and the style of its brand's faces. It also names the tab. */
export function useWebinarLanding(webinar: AnyRecord) {
  const branding = recordOf(webinar.registration_page_branding)
  const kit = recordOf(branding.resolved_brand_kit)
  const event = webinarToLandingEvent(webinar, branding, kit)
  const fonts = useBrandFonts(kit)
  useTabTitle(event.title ?? '')
  return { event, eventState: computeLandingEventState(webinar), fonts }
}
