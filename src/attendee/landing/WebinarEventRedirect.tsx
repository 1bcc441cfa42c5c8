/*
 * Turns a link that carries only a room in its path into the Viewer's address. If the query
 * already names a webinar or room, it redirects at once. Otherwise it first looks up the webinar's
 * id, for 5 seconds at most and without a retry, and then redirects whatever came of it.
 */
import { useQuery } from '@tanstack/react-query'
import { Navigate, useLocation, useParams } from 'react-router'
import { firstText } from '@protocol/fields'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { limitSignal } from '@/lib/async/limitSignal'
import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { firstParam } from '../identity/viewerAddress'

const EVENT_LOOKUP_TIMEOUT_MS = 5_000

/** The Viewer's address. The room, type and webinar are added only if the query lacks them. */
export function buildEventRedirectViewerPath(roomId: string, search: string, webinarId: string): string {
  const query = new URLSearchParams(search)
  if (roomId && !firstParam(query, 'room', 'meeting')) query.set('room', roomId)
  // `has` also counts an empty `type=` as present, so a type in the link is never replaced.
  if (!query.has('type')) query.set('type', 'webinar')
  if (webinarId && !firstParam(query, 'webinarId', 'webinar_id')) query.set('webinarId', webinarId)
  return `${createPageUrl('Viewer')}?${query}`
}

/** Leads an older link on to the Viewer, which finds the room itself if the lookup fails. */
export default function WebinarEventRedirect() {
  const t = useTranslation()
  const roomId = useParams().roomId?.trim() ?? ''
  const { search } = useLocation()
  const names = ['webinarId', 'webinar_id', 'room', 'meeting', 'meetingId', 'meeting_id']
  const { data, isLoading } = useQuery({
    queryKey: ['webinar-event-redirect', roomId],
    enabled: roomId !== '' && !firstParam(new URLSearchParams(search), ...names),
    async queryFn({ signal }) {
      const webinar = await webinarsApi.getPublic(roomId, {
        signal: limitSignal(signal, EVENT_LOOKUP_TIMEOUT_MS),
      })
      return firstText(webinar ?? {}, 'id', '_id', 'webinar_id', 'webinarId')
    },
    retry: false,
  })
  // A disabled query is not loading, so a link that needs no lookup skips this screen.
  if (isLoading) return <LoaderScene variant="screen" brand="neutral" label={t('Opening webinar...')} />
  // Without data, the empty id adds no `webinarId`. `replace` keeps the old link out of the
  // history, where Back would only redirect again.
  return <Navigate to={buildEventRedirectViewerPath(roomId, search, data ?? '')} replace />
}
