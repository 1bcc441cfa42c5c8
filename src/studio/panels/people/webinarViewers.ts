/*
 * Polls the server for those who watch the room in the Viewer and keeps them in a live list that
 * belongs to the studio. Each answer sets the list and the wait before the next request; a changed
 * list may also raise a toast for the host. Aborting the signal stops the polling and empties the
 * list.
 */
import { listOf } from '@protocol/fields'
import type { WebinarViewerEntry } from '@/audience/people/roster/PeopleListRow'
import { requestReply } from '@/lib/api/requestJson'
import { askAgain } from '@/lib/async/askAgain'
import { translate } from '@/lib/language/translate'
import { createLive } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import type { Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'

const POLL_MS = 5_000
const SLOWEST_POLL_MS = 60_000
const TIMEOUT_MS = 10_000

type Viewers = readonly WebinarViewerEntry[]

/** People who watch in the Viewer. Empty unless this person is host or co-host. */
export const webinarViewersOf = studioPart(() => createLive<Viewers>([]))

/**
 * Tells the host when somebody begins to watch a meeting. Viewers have no tile, so nobody would
 * notice that they hear everything.
 */
function tellOfWatchers({ role }: Studio, known: Viewers, watching: Viewers) {
  // Viewers are compared by session id. If A was known and A and B now watch, B is new and the
  // toast counts both; if A merely leaves, nothing is said.
  const isNew = watching.some(({ sessionId }) => !known.some((one) => one.sessionId === sessionId))
  if (!isNew || role.get().isWebinarLike) return
  const [{ name = '' } = {}] = watching
  const title =
    watching.length === 1
      ? translate('{name} is watching this meeting', { name: name || translate('Guest') })
      : translate('{count} people are watching this meeting', { count: watching.length })
  toast.info(title, { id: 'meeting-watched', duration: 10_000 })
}

/** Keeps the list current, more slowly while the server refuses or fails. */
export function startViewerListPoller(studio: Studio, signal: AbortSignal): void {
  const roomKey = studio.entry.get().room.key
  const viewers = webinarViewersOf(studio)
  let intervalMs = POLL_MS
  // Repeated failures double the wait from 5 seconds to 10, 20 and 40, and then hold it at 60.
  const backOff = () => (intervalMs = Math.min(intervalMs * 2, SLOWEST_POLL_MS))
  const show = (list: readonly unknown[]) => {
    const known = viewers.get()
    // An unchanged list is not set again, which spares subscribers an update at every poll.
    if (JSON.stringify(list) === JSON.stringify(known)) return
    viewers.set(list as Viewers)
    tellOfWatchers(studio, known, viewers.get())
  }
  signal.addEventListener('abort', () => show([]))
  askAgain({
    signal,
    ask: () =>
      requestReply(`/webinar-viewer/${encodeURIComponent(roomKey)}/viewers`, {
        signal,
        timeoutMs: TIMEOUT_MS,
        headers: admissionGrantHeaders(roomKey),
      }),
    onAnswer({ status, body }) {
      if ([401, 403, 404].includes(status)) show([])
      // A 403 goes straight to the slowest pace. 401 and 404 also empty the list but back off step
      // by step, while other failures, such as a 500, leave the last known list in place.
      if (status === 403) return (intervalMs = SLOWEST_POLL_MS)
      if (status !== 200 || !body) return backOff()
      show(listOf(body.viewers))
      return (intervalMs = POLL_MS)
    },
    onFailure: backOff,
  })
}
