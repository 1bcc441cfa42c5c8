/*
 * Loads the details of one meeting for the dialog and holds them until it is closed. A meeting
 * comes either from a pressed row or from a session and a room named in the address. Both ways run
 * through the same action, so they share its busy state and its error, and the session is set only
 * when loading succeeds.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useSearchParams } from 'react-router'
import { idText } from '@protocol/fields'
import { fetchHandoffHistory } from '@/clinic/handoffApi'
import { useAction } from '@/components/actions/useAction'
import { text, useTranslation } from '@/lib/language/translate'
import { DETAILS_GONE, fetchSavedSession, type MeetingHistorySession } from './historyRequests'

const NOT_LOADED = text('Failed to load meeting details.')
const LINK_PARAMETERS = ['handoffSession', 'handoffRoom']

/**
 * The row is spread last, so its fields win over those of the detail. A failed request and a
 * meeting that is gone get different messages.
 */
async function loadForRow(row: MeetingHistorySession): Promise<MeetingHistorySession> {
  if (row.syntheticFromRecording) return row
  const detail = await fetchSavedSession(idText(row.sessionId)).catch((cause: unknown) => {
    throw new Error(NOT_LOADED, { cause })
  })
  if (!detail) throw new Error(DETAILS_GONE)
  return { ...detail, ...row }
}

/**
 * Opens nothing unless the session exists, belongs to the room in the link and has a hand-off
 * request; the first request supplies the outcome.
 */
async function loadForHandoff(visit: { roomId: string; sessionId: string }): Promise<MeetingHistorySession> {
  const [detail, [request]] = await Promise.all([
    fetchSavedSession(visit.sessionId),
    fetchHandoffHistory(undefined, visit).then(({ requests }) => requests),
  ])
  if (!detail || idText(detail.roomId) !== visit.roomId || !request) throw new Error(DETAILS_GONE)
  return { ...detail, handoffOutcome: request.outcome }
}

/** The meeting whose dialog is open: one that was pressed in the list, or that a link of the hand-off log names. */
export function useOpenedMeeting() {
  const t = useTranslation()
  const [session, setSession] = useState<MeetingHistorySession | null>(null)
  // The id is not used for loading; it is there so that `busyWith` can tell which meeting is being
  // opened.
  const opening = useAction((_sessionId: string, load: () => Promise<MeetingHistorySession>) => load(), {
    failed: t(NOT_LOADED),
    showsErrorInPlace: true,
    onDone: setSession,
  })

  const [query, setQuery] = useSearchParams()
  const [sessionId = '', roomId = ''] = LINK_PARAMETERS.map((name) => query.get(name) ?? '')
  // The parameters leave the address before loading, so a reload does not open the meeting again.
  // The effect then runs once more with empty ids and does nothing.
  const followLink = useEffectEvent(() => {
    setQuery(
      [...query].filter(([name]) => !LINK_PARAMETERS.includes(name)),
      { replace: true },
    )
    void opening.run(sessionId, () => loadForHandoff({ roomId, sessionId }))
  })
  useEffect(() => {
    if (sessionId && roomId) followLink()
  }, [sessionId, roomId])

  return {
    session,
    openingId: opening.busyWith?.[0],
    error: opening.error,
    open: (row: MeetingHistorySession) => void opening.run(idText(row.sessionId), () => loadForRow(row)),
    close: () => setSession(null),
  }
}
