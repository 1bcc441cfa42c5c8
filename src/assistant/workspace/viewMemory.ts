import type { OxaWorkspaceView } from '@protocol/oxa/workspace'
import { createSignal } from '@/lib/live/Live'

interface RememberedView {
  meetingId: string
  view: OxaWorkspaceView
  /** A diagram's id. */
  id: string | null
}

let remembered: RememberedView | null = null
const requests = createSignal<[RememberedView]>()

/** Notes where the workspace panel of a meeting opens next time. */
export function rememberOxaWorkspaceView(
  meetingId: string,
  view: OxaWorkspaceView,
  id: string | null = null,
) {
  remembered = { meetingId, view, id }
}

/** Turns the workspace panel to a view: at once when it is open, else when it opens. */
export function showOxaWorkspaceView(meetingId: string, view: OxaWorkspaceView, id: string | null = null) {
  rememberOxaWorkspaceView(meetingId, view, id)
  requests.emit({ meetingId, view, id })
}

/** The remembered view, when it is of this meeting. */
export const readOxaWorkspaceView = (meetingId: string) =>
  remembered?.meetingId === meetingId ? remembered : null

export const onOxaWorkspaceViewRequest = requests.subscribe
