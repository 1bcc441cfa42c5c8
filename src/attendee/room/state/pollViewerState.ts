import { askAgain } from '@/lib/async/askAgain'
import { type ViewerIdentity, viewerQueryParams } from '../../identity/viewerCredentials'
import { fetchViewerState, VIEWER_STATE_KINDS, type ViewerStateKind } from './fetchViewerState'
import type { ViewerMirror } from './ViewerMirror'

const POLL_MS = 5_000
const KINDS = Object.keys(VIEWER_STATE_KINDS) as ViewerStateKind[]

interface Polling {
  identity: ViewerIdentity
  mirror: ViewerMirror
  signal: AbortSignal
  /** The room no longer knows this attendee's seat. */
  onRefused: () => void
}

/** Reads the viewer state again and again, in case a push was lost. A poll that fails leaves what is shown. */
export function pollViewerState({ identity, mirror, signal, onRefused }: Polling): void {
  async function poll(kind: ViewerStateKind) {
    const askedAt = performance.now()
    const { status, body } = await fetchViewerState(kind, identity.roomId, viewerQueryParams(identity))
    const part = VIEWER_STATE_KINDS[kind]
    if (status === 200 && body) mirror.takePolled(part, kind === 'spotlight' ? body : body[part], askedAt)
    return status
  }

  askAgain({
    signal,
    ask: () => Promise.all(KINDS.map(poll)),
    onAnswer(statuses) {
      if (statuses.includes(403)) onRefused()
      return POLL_MS
    },
    onFailure: () => POLL_MS,
  })
}
