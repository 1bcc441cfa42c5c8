/*
 * Gets the invite token that a clinic visit's guest link needs, and keeps it tied to the room and
 * session it was made for. useVisitInvite derives the session from the visit's connection flags
 * and runs a query whose key holds all of them, so each change starts over. The query calls
 * askForInvite, which repeats the request while the visit is being set up and turns each outcome
 * into a VisitInvite. Failures come back as values, not as thrown errors.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { textOf } from '@protocol/fields'
import { ApiError } from '@/lib/api/ApiError'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { requestJson } from '@/lib/api/requestJson'
import { wait } from '@/lib/async/wait'
import { getAuthToken } from '@/lib/session/tokenStore'

/**
 * Together with PAUSE_MS this bounds the retries: 15 attempts with a pause of 1,000 ms after each
 * make about 15 seconds, plus the requests themselves.
 */
const MAX_ATTEMPTS = 15
const PAUSE_MS = 1_000
const NOT_READY_AFTER_MS = 15_000

/** The host's state in a clinic visit, whose guest link holds for one visit only. */
export interface Visit {
  visitInviteRequired?: boolean
  visitSessionId?: string | null
  visitConnected?: boolean
  visitConnecting?: boolean
}

type VisitInviteError = 'sign_in' | 'not_authorized' | 'retry' | 'not_ready'

/**
 * The member `at` tells the states apart; only "issued" carries a token and only "failed" carries
 * an error.
 */
export type VisitInvite =
  | { at: 'pending' }
  | { at: 'needless' }
  | { at: 'issued'; token: string }
  | { at: 'failed'; error: VisitInviteError }

const PENDING: VisitInvite = { at: 'pending' }
const failed = (error: VisitInviteError): VisitInvite => ({ at: 'failed', error })

/** Asks for the invite of a visit's session. Without a session it only learns whether one is needed. */
async function askForInvite(roomId: string, sessionId: string | null, signal: AbortSignal) {
  // Without a token no request is sent at all.
  if (!getAuthToken()) return failed('sign_in')
  const path = `/telehealth/visits/${encodeURIComponent(roomId)}/invite`
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
    try {
      const answer = await requestJson(path, {
        method: 'POST',
        body: { sessionId },
        failsOn: 'status',
        signal,
      })
      if (answer.applies === false) return { at: 'needless' } as const
      const token = textOf(answer.invite)
      // An answer without a token is not asked for again; it ends as the retry failure after the
      // loop.
      if (!token) break
      // A token that was given without a session is not handed on, because the link must belong to
      // one session.
      return sessionId ? ({ at: 'issued', token } as const) : PENDING
    } catch (error) {
      if (!(error instanceof ApiError)) break
      if (error.status === 401) return failed('sign_in')
      if (error.status === 403) return failed('not_authorized')
      // Has to come before the check for a visit being set up: without a session a 409 means
      // waiting for the host to join, not asking again every second.
      if (error.status === 409 && !sessionId) return PENDING
      const isBeingSetUp = error.status === 409 && error.code === 'visit_unavailable'
      // Only a visit that is being set up leads to another attempt. Other errors, and a wait that
      // answers false, leave the loop for the retry failure.
      if (!isBeingSetUp || !(await wait(PAUSE_MS, signal))) break
    }
  }
  return failed('retry')
}

/** The invite for the present visit, never one for another room or session. */
export function useVisitInvite(roomId: string, visit: Visit): { invite: VisitInvite; retry: () => void } {
  const { visitInviteRequired = false, visitConnected = false, visitConnecting = false } = visit
  // A session id counts only while the visit is connected, so one left from an earlier connection
  // gives null here.
  const sessionId = (visitConnected && visit.visitSessionId) || null
  // A visit that is connected but has no session id yet is still on its way.
  const isOnTheWay = visitConnecting || (visitConnected && !sessionId)
  const cache = useQueryClient()
  // The two flags are part of the key because queryFn depends on them: connecting, connected and
  // idle each get a result of their own.
  const queryKey = ['visit-invite', roomId, sessionId, visitConnected, visitConnecting]
  const { data: invite = PENDING } = useQuery({
    ...ASKED_ONCE,
    queryKey,
    enabled: visitInviteRequired && roomId !== '',
    async queryFn({ signal }) {
      // While the visit is only connecting, no request is made. An idle visit may ask, which can
      // already show that no invite is needed.
      const mayAsk = visitConnected || !visitConnecting
      const answer = mayAsk ? await askForInvite(roomId, sessionId, signal) : PENDING
      // Pending is final for an idle visit, as the host has to join first. On the way it lasts 15
      // seconds and then becomes not_ready; if the flags or the session change sooner, the new key
      // starts another query.
      if (answer.at !== 'pending' || !isOnTheWay) return answer
      await wait(NOT_READY_AFTER_MS, signal)
      return failed('not_ready')
    },
  })
  // Resetting drops the old result, so the invite reads as pending again while the active query
  // runs anew.
  return { invite, retry: () => void cache.resetQueries({ queryKey }) }
}
