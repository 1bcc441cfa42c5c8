/*
 * Loads a webinar by the id in the address, or the next planned one, and shows its landing page
 * with the registration form. `RegisterPage` sorts out loading, not found and not loaded yet, so
 * `WebinarPage` only ever deals with a webinar that exists. That one counts the view, sends
 * visitors on if the replay or the live room is the better place, and otherwise draws the banners
 * and the template. The query refetches by itself, so any of this can change while the page is
 * open.
 */
import { useQuery } from '@tanstack/react-query'
import { SearchX } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Navigate, useSearchParams } from 'react-router'
import { type AnyRecord, firstText } from '@protocol/fields'
import { StateCardPage } from '@/components/chrome/StateCardPage'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { useTranslation } from '@/lib/language/translate'
import { eventPageRefetchInterval, isGone, retryEventPageQuery } from '../model/event-state/eventPageQuery'
import { liveJoinPath } from '../model/join/joinPaths'
import { hasNothingLeft } from '../model/landing/landingState'
import { chooseRegisterNotice } from '../model/landing/registerNotice'
import { resolveLandingTemplate } from '../model/page/landingTemplate'
import { formatOnOffUnknown } from '../model/page/registrationEmails'
import { sessionNounOf } from '../model/page/sessionNoun'
import { buildPostEventReplayPath } from '../model/replay/replayPaths'
import { useSessionNounTranslator } from '../replay/useSessionNounTranslator'
import { LandingTemplate } from '../templates/LandingTemplate'
import { EndedBanner, NotLoadedYet, PageBanner } from './pageBanners'
import { registerForWebinar } from './registerForWebinar'
import { trackLandingView } from './trackLandingView'
import { useWebinarLanding } from './useWebinarLanding'

/** The webinar with this id. Without an id, it is the next one planned, and stays the same. */
function usePublicWebinar(webinarId: string) {
  // Remembers the first webinar found without an id. Otherwise a refetch could swap the page for
  // another event once that became the next one, perhaps while the visitor is filling in the form.
  const foundId = useRef('')
  const load = async (): Promise<AnyRecord | null> => {
    // Taken before the request, so the revision tells when the settings were asked for; a slow
    // answer does not look newer than it is.
    const askedAt = performance.now()
    const id = webinarId || foundId.current
    // Both branches give an array, and an empty list leaves `webinar` undefined.
    const [webinar] = id
      ? [await webinarsApi.getPublic(id, { asHost: true })]
      : await webinarsApi.listPublicUpcoming(1)
    // Null is a successful answer meaning "there is none"; it leads to the not-found card, whereas
    // a thrown error may lead to a retry.
    if (!webinar || !firstText(webinar, 'id', '_id')) return null
    foundId.current = firstText(webinar, 'id', '_id')
    return { ...webinar, registration_settings_revision: askedAt }
  }
  return useQuery({
    queryKey: ['webinar-register', webinarId],
    queryFn: load,
    retry: retryEventPageQuery,
    refetchInterval: eventPageRefetchInterval,
    refetchOnWindowFocus: true,
  })
}

function WebinarPage({ webinar, address }: { webinar: AnyRecord; address: URLSearchParams }) {
  const { event, eventState, fonts } = useWebinarLanding(webinar)
  const id = firstText(webinar, 'id', '_id')
  const t = useSessionNounTranslator(sessionNounOf(event))
  // Plain strings serve as effect dependencies because they compare by value, unlike the metadata
  // object, which is new on each render.
  const [ref, src] = [address.get('ref'), address.get('src')]
  useEffect(
    () => trackLandingView({ eventId: id, meetingId: id, source: 'register_page', metadata: { ref, src } }),
    [id, ref, src],
  )

  // An event with nothing left goes to its replay page, others to the live room if `liveJoinPath`
  // gives a path. The hooks stand above this return because React needs them in every render.
  const redirect = hasNothingLeft(eventState)
    ? buildPostEventReplayPath(firstText(webinar, 'registration_target_id') || id)
    : liveJoinPath(webinar)
  // `replace` keeps this page out of the history, so that Back does not lead straight into the
  // redirect again.
  if (redirect) return <Navigate to={redirect} replace />

  // Only the exact values 'manual' and 'auto' count; with anything else the notice is told neither
  // that approval is manual nor that registering is direct.
  const approvalMode = firstText(webinar, 'approval_mode', 'registrationApprovalMode')
  const notice = chooseRegisterNotice(address.get('notice'), {
    emailSetting: formatOnOffUnknown(event.registration_emails_enabled),
    isApprovalManual: approvalMode === 'manual',
    canRegisterDirectly:
      approvalMode === 'auto' && eventState.registration_state === 'open' && !event.no_seat_left,
  })
  return (
    <div style={fonts}>
      {notice && !eventState.is_ended && (
        <PageBanner>
          <strong className="block font-semibold">{t(notice.title)}</strong>
          {t(notice.body)}
        </PageBanner>
      )}
      <EndedBanner event={event} eventState={eventState} />
      <LandingTemplate
        id={resolveLandingTemplate(webinar)}
        event={event}
        eventState={eventState}
        onRegister={(values) => registerForWebinar(id, values, address)}
      />
    </div>
  )
}

/** A webinar's own page. Every door that wants a registration leads here. */
export default function RegisterPage() {
  const t = useTranslation()
  const [address] = useSearchParams()
  const { data, error, isLoading, refetch } = usePublicWebinar(address.get('webinar_id') ?? '')
  if (isLoading) return <LoaderScene variant="screen" brand="neutral" label={t('Loading...')} />
  // Comes before the check for data, because a failed refetch keeps the earlier data: an event
  // that is gone disappears, while other errors leave the loaded page standing.
  if (data === null || isGone(error)) {
    return (
      <StateCardPage
        Icon={SearchX}
        title={t('Webinar Not Found')}
        body={t("The webinar you're looking for doesn't exist.")}
      />
    )
  }
  return data ? (
    <WebinarPage webinar={data} address={address} />
  ) : (
    <NotLoadedYet error={error} retry={refetch} />
  )
}
