/*
 * Loads one webinar by the id in the address and keeps it fresh by refetching. The page component
 * chooses between loader, landing, retry card and not-found card; `Landing` then either redirects
 * to the live room or shows a banner above the template with the registration form. The webinar's
 * record feeds all parts, so a refetch that finds it live changes the banner and the template
 * together.
 */
import { useQuery } from '@tanstack/react-query'
import { SearchX } from 'lucide-react'
import { Navigate, useSearchParams } from 'react-router'
import { type AnyRecord, firstText } from '@protocol/fields'
import { StateCardPage } from '@/components/chrome/StateCardPage'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { useTranslation } from '@/lib/language/translate'
import {
  eventPageRefetchInterval,
  isGone,
  retryEventPageQuery,
} from '@/public/model/event-state/eventPageQuery'
import { liveJoinPath } from '@/public/model/join/joinPaths'
import { resolveLandingTemplate } from '@/public/model/page/landingTemplate'
import { type SessionNoun, sessionNounOf } from '@/public/model/page/sessionNoun'
import { EndedBanner, NotLoadedYet, PageBanner, TO_THE_FORM } from '@/public/register/pageBanners'
import { registerForWebinar } from '@/public/register/registerForWebinar'
import { useWebinarLanding } from '@/public/register/useWebinarLanding'
import { useSessionNounTranslator } from '@/public/replay/useSessionNounTranslator'
import { LandingTemplate } from '@/public/templates/LandingTemplate'
import { firstParam } from '../identity/viewerAddress'
import { WebinarCalendarButtons } from './WebinarCalendarButtons'

async function loadWebinar(webinarId: string): Promise<AnyRecord | null> {
  // Taken before the request, so the stamp follows the order of asking and not of arrival. Of two
  // overlapping loads, asked at 100 and 250, the first keeps the smaller value even if its answer
  // comes last.
  const askedAt = performance.now()
  const webinar = await webinarsApi.getPublic(webinarId, { asHost: true })
  return webinar ? { ...webinar, registration_settings_revision: askedAt } : null
}

function LiveBanner({ noun }: { noun: SessionNoun }) {
  const t = useSessionNounTranslator(noun)
  // The link stays on this page and leads to the form, because a webinar with registration admits
  // nobody through its plain link.
  return (
    <PageBanner link={{ label: `${t('Join Now')} →`, address: TO_THE_FORM }}>
      <span
        aria-hidden
        className="mr-2 inline-block size-2 rounded-full bg-live motion-safe:animate-breathe"
      />
      <strong className="font-semibold">{t('This webinar is live now!')}</strong>
      <span className="ml-3 text-muted-foreground max-sm:hidden">
        {t('Click to join — the session is in progress')}
      </span>
    </PageBanner>
  )
}

function Landing({ webinar, showCalendar }: { webinar: AnyRecord; showCalendar: boolean }) {
  const [address] = useSearchParams()
  const { event, eventState, fonts } = useWebinarLanding(webinar)

  const joinPath = liveJoinPath(webinar)
  // This return has to stay below the hooks, which React needs in the same order at each render: a
  // refetch can bring a join path to a page that is already showing.
  if (joinPath) return <Navigate to={joinPath} replace />
  return (
    <div style={fonts}>
      {eventState.is_live ? (
        <LiveBanner noun={sessionNounOf(event)} />
      ) : (
        <EndedBanner event={event} eventState={eventState} />
      )}
      <LandingTemplate
        id={resolveLandingTemplate(webinar)}
        event={event}
        eventState={eventState}
        onRegister={(values) => registerForWebinar(firstText(webinar, 'id', '_id'), values, address)}
      />
      {showCalendar && <WebinarCalendarButtons webinar={webinar} />}
    </div>
  )
}

/** The public page of one webinar: its registration, the way in while it is live, and its replay afterwards. */
export default function WebinarLandingPage({ showCalendar = false }: { showCalendar?: boolean }) {
  const t = useTranslation()
  // An address without any of these names gives an empty id. The query then never runs, and the
  // page ends at the not-found card.
  const webinarId = firstParam(useSearchParams()[0], 'webinar_id', 'webinarId', 'id')
  const { data, error, isLoading, refetch } = useQuery({
    queryKey: ['webinar-landing', webinarId],
    enabled: webinarId !== '',
    queryFn: () => loadWebinar(webinarId),
    retry: retryEventPageQuery,
    refetchInterval: eventPageRefetchInterval,
  })
  if (isLoading) return <LoaderScene variant="screen" brand="neutral" label={t('Loading...')} />
  // React Query keeps the last data when a refetch fails, so a passing error leaves the page and a
  // half-filled form standing. Only an error that says the webinar is gone takes them away.
  if (data && !isGone(error)) return <Landing webinar={data} showCalendar={showCalendar} />
  // Reached only when no load has succeeded yet. An answer of 500 ends here with a way to retry,
  // and a 404 goes on to the card below.
  if (error && !isGone(error)) return <NotLoadedYet error={error} retry={refetch} />
  return (
    <StateCardPage
      Icon={SearchX}
      title={t('Webinar Not Found')}
      body={t("The webinar you're looking for doesn't exist or has been removed.")}
    />
  )
}
