/*
 * Decides what somebody sees who comes for the replay of a webinar. The webinar's public record
 * and the address together yield a share token, an access kind or a reason for having no replay,
 * and the checks run in that order. The room's live status is asked for only where the record
 * leaves the outcome open.
 */
import { useQuery } from '@tanstack/react-query'
import { Navigate, useSearchParams } from 'react-router'
import { type AnyRecord, idText, recordOf, textOf } from '@protocol/fields'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { useWebinarViewerStatus } from '@/entry/event-gate/useWebinarViewerStatus'
import { statusOf } from '@/lib/api/ApiError'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { useTabTitle } from '@/lib/branding/useTabTitle'
import { useTranslation } from '@/lib/language/translate'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { isReplayAccessPossible } from '@/public/model/replay/replayState'
import { GatedReplay } from './GatedReplay'
import { ForwardingScreen, ReplayProcessingNotice, ReplayUnavailableNotice } from './replayCards'
import { chooseNextEvent, findReplayShareToken } from './replayEntry'

const PROCESSING_POLL_MS = 15_000

/**
 * The redirect and the forwarding screen are rendered together, so there is something to see and
 * click until the new page takes over. The upcoming events only add a card and hold nothing up.
 */
function OpenReplay({ webinar, webinarId, token }: { webinar: AnyRecord; webinarId: string; token: string }) {
  const { data: upcoming = [] } = useQuery({
    queryKey: ['post-event-upcoming-webinars'],
    queryFn: () => webinarsApi.listPublicUpcoming(3),
  })
  const path = `/recording/${encodeURIComponent(token)}`
  return (
    <>
      <Navigate replace to={path} />
      <ForwardingScreen webinar={webinar} path={path} nextEvent={chooseNextEvent(upcoming, webinarId)} />
    </>
  )
}

/** Where people come after a webinar: on to its open replay, through the door of a gated one, or to why there is none. */
export default function PostEventReplayPage() {
  const t = useTranslation()
  const [search] = useSearchParams()
  // Without an id the record is not requested; a token in the address can still open a replay.
  const webinarId = search.get('webinar_id') ?? ''
  const { data, error, isLoading, refetch } = useQuery({
    queryKey: ['post-event-webinar', webinarId],
    queryFn: ({ signal }) => webinarsApi.getPublic(webinarId, { signal }),
    enabled: webinarId !== '',
    retry: false,
    // Polling lasts only while the record says `processing`; any other status yields false and
    // stops it.
    refetchInterval: ({ state }) => state.data?.replay_status === 'processing' && PROCESSING_POLL_MS,
  })
  const webinar = recordOf(data)
  const { replay_status: status, replay_access: access } = webinar
  const token = findReplayShareToken(search, webinar)
  const isEnded =
    webinar.is_ended === true || ['completed', 'ended'].includes(textOf(webinar.status).toLowerCase())
  // `isEnded` or a reachable replay settles the matter without asking the room.
  const room = useWebinarViewerStatus({
    apiBase: API_BASE_URL,
    roomId: idText(webinar.room_id ?? webinar.roomId),
    webinarId,
    enabled: !isEnded && !isReplayAccessPossible(status, access, token),
  })
  useTabTitle(textOf(webinar.title))

  // Has to precede the loading check, because a token in the address needs no record.
  if (token) return <OpenReplay webinar={webinar} webinarId={webinarId} token={token} />
  if (isLoading || room.status === null)
    return <LoaderScene variant="screen" brand="neutral" label={t('Loading...')} />
  // The key remounts the gate for another webinar, so neither an admission nor an address carries
  // over from the previous one.
  if (status === 'ready' && access === 'registration')
    return (
      <GatedReplay key={webinarId} registrationToken={search.get('r') ?? ''} {...{ webinar, webinarId }} />
    )
  if (status === 'processing') return <ReplayProcessingNotice webinar={webinar} />
  // 404 and 410 are answers that asking again would not change, so they get no retry button.
  const mayRetry = error !== null && ![404, 410].includes(statusOf(error))
  return (
    <ReplayUnavailableNotice
      webinar={data ?? null}
      ended={isEnded || room.status === 'ended'}
      retry={mayRetry ? () => void refetch() : undefined}
    />
  )
}
