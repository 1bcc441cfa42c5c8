/*
 * Loads an event page by the id in the address and shows it with its registration form. The outer
 * component captures the referral, runs the query and chooses between loader, not-found page,
 * error and content. The inner one adds the brand colors, derives the event's state and hands both
 * to the template. A registration is sent with the attribution as it stands at that moment, and
 * then the page is read again so that seats and state are current.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Lock } from 'lucide-react'
import { useEffect } from 'react'
import { Navigate, useSearchParams } from 'react-router'
import { firstText, recordOf, textOf } from '@protocol/fields'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { useTabTitle } from '@/lib/branding/useTabTitle'
import { text, useTranslation } from '@/lib/language/translate'
import { eventPageRefetchInterval, isGone, retryEventPageQuery } from '../model/event-state/eventPageQuery'
import { registrationTargetId } from '../model/event-state/eventPageRecord'
import { linkedSessionId } from '../model/landing/eventPage'
import { brandColorFields, type LandingEvent } from '../model/landing/landingEvent'
import { computeLandingEventState, hasNothingLeft } from '../model/landing/landingState'
import { landingBrandColors, resolveLandingTemplate } from '../model/page/landingTemplate'
import { sessionNounOf } from '../model/page/sessionNoun'
import { noReplayText } from '../model/replay/replayNotice'
import { EndedBanner, NotLoadedYet, PageBanner, TO_THE_FORM } from '../register/pageBanners'
import { RegistrationStatePage } from '../register/RegistrationStatePage'
import { trackLandingView } from '../register/trackLandingView'
import type { RegistrationFormValues } from '../registration-form/registrationTypes'
import { useSessionNounTranslator } from '../replay/useSessionNounTranslator'
import { LandingTemplate } from '../templates/LandingTemplate'
import { captureReferral, readEventAttribution } from './attribution'
import {
  LINKED_SESSION_KEY,
  loadEventLandingPage,
  readShownRecord,
  submitEventRegistration,
} from './eventPageRequests'

const NOT_CONNECTED = text(
  'Registration is not open yet. This event page is being connected to its live room or webinar.',
)

/** The page in the colors of its brand kit, once that has come. */
function useBrandedPage(page: LandingEvent): LandingEvent {
  const kitId = firstText(page, 'brand_kit_id', 'brandKitId')
  // Without a kit id no request is made. Until a kit has come, or if it can't be read, the page's
  // own colors apply. Each color falls back by itself, so a kit with only a primary color keeps
  // the page's accent.
  const kit = useQuery({
    queryKey: ['brandKit', kitId],
    enabled: kitId !== '',
    queryFn: () => readShownRecord('brand-kit', kitId),
  })
  const [colors, own] = [recordOf(kit.data?.colors), landingBrandColors(page)]
  return {
    ...page,
    ...brandColorFields(
      textOf(colors.primary) || own.primary,
      textOf(colors.accent) || own.accent,
      recordOf(page.settings),
    ),
    registration_target_id: registrationTargetId(page),
    title: firstText(page, 'title', 'name'),
  }
}

function LoadedPage({
  page,
  eventId,
  refresh,
}: {
  page: LandingEvent
  eventId: string
  refresh: () => unknown
}) {
  const [address] = useSearchParams()
  const event = useBrandedPage(page)
  const eventState = computeLandingEventState(page)
  const t = useSessionNounTranslator(sessionNounOf(event))
  useTabTitle(event.title ?? '')
  // The layout for tracking is resolved with allowStandard off, but the template rendered below is
  // resolved without that option, so one must not be taken for the other.
  const [meetingId, layout] = [linkedSessionId(page), resolveLandingTemplate(page, { allowStandard: false })]
  const [ref, src] = [address.get('ref'), address.get('src')]
  // The dependencies are single values and not the page object, because each refetch can bring a
  // new object and would otherwise track another view. Whatever trackLandingView returns becomes
  // the cleanup of the effect.
  useEffect(
    () =>
      trackLandingView({
        eventId,
        meetingId,
        source: 'event_landing',
        metadata: { layout_type: layout, ref, src },
      }),
    [eventId, meetingId, layout, ref, src],
  )
  const onRegister = async (formData: RegistrationFormValues) => {
    const answer = await submitEventRegistration({
      event,
      formData,
      attribution: readEventAttribution(eventId),
      eventId,
    })
    // Not awaited, so the form gets its answer without waiting for the page. If the submission
    // fails, the error goes to the form and nothing is read again.
    void refresh()
    return answer
  }
  // The order decides which reason is shown: the event's own message while it has not ended, then
  // the missing replay, then the missing session. An empty string means that none of these
  // applies.
  function whyUnavailable() {
    if (!eventState.is_ended && eventState.registration_message) return eventState.registration_message
    if (hasNothingLeft(eventState)) return noReplayText(eventState)
    return meetingId ? '' : NOT_CONNECTED
  }
  // Empty unless the event is live, so neither the redirect nor the banner appears early. Both
  // also require an address that starts with a slash.
  const joinAddress = eventState.is_live ? firstText(event, 'live_join_url') : ''
  // Open access skips the form altogether. With replace, the Back button doesn't return to this
  // page, which would redirect again at once.
  if (event.open_access && joinAddress.startsWith('/')) return <Navigate to={joinAddress} replace />
  return (
    <>
      {event.draft_preview === true && (
        <PageBanner>
          <Lock aria-hidden className="mr-2 inline size-4 text-warning" />
          <strong>{t('Draft preview.')}</strong>{' '}
          {t('Only you and your team can see this page. Visitors see nothing until you publish it.')}
        </PageBanner>
      )}
      {joinAddress.startsWith('/') && (
        <PageBanner link={{ label: `${t('Join Now')} →`, address: TO_THE_FORM }}>
          <strong>{t('This webinar is live now!')}</strong>{' '}
          <span className="max-sm:hidden">{t('Click to join. The session is in progress.')}</span>
        </PageBanner>
      )}
      <EndedBanner event={event} eventState={eventState} />
      <LandingTemplate
        id={resolveLandingTemplate(page)}
        event={event}
        eventState={eventState}
        onRegister={onRegister}
        registrationUnavailableMessage={whyUnavailable()}
      />
    </>
  )
}

/** A page that a host has published for an event, and shares with links that say who brought whom. */
export default function EventLandingPage() {
  const t = useTranslation()
  const cache = useQueryClient()
  const [address] = useSearchParams()
  // A missing id becomes an empty string, which turns off both the capture and the query and leads
  // to the not-found page.
  const [eventId, ref, src] = [address.get('id') ?? '', address.get('ref'), address.get('src')]
  useEffect(() => {
    // A failed capture must not keep the page from being shown, so its error is dropped.
    if (eventId) captureReferral(eventId, ref, src).catch(() => {})
  }, [eventId, ref, src])
  const { data, error, isLoading, refetch } = useQuery({
    queryKey: ['event', eventId],
    enabled: eventId !== '',
    // The cache is passed on because the loader keeps the linked session there as an entry of its
    // own.
    queryFn: () => loadEventLandingPage(eventId, cache),
    retry: retryEventPageQuery,
    refetchInterval: eventPageRefetchInterval,
    refetchOnWindowFocus: true,
  })
  if (isLoading)
    return <LoaderScene variant="screen" tone="light" brand="neutral" label={t('Loading event...')} />
  // This comes before the check for data: after a failed refetch the old data is still there, and
  // a page that is gone must not stay visible. Other errors leave a loaded page in place.
  if (!eventId || isGone(error)) return <RegistrationStatePage kind="event-not-found" />
  if (!data) return <NotLoadedYet error={error} retry={refetch} />
  const refresh = async () => {
    // After a registration, the cached number of free seats is too high.
    await cache.invalidateQueries({ queryKey: LINKED_SESSION_KEY, refetchType: 'none' })
    // The invalidation only marks the linked session as stale. This refetch then reads it anew
    // through the loader, which could otherwise reuse it for up to a minute.
    return refetch()
  }
  return <LoadedPage page={data} eventId={eventId} refresh={refresh} />
}
