import { ApiError } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'

/** The error; null after a success. */
async function post(room: string, action: string, body?: object): Promise<ApiError | null> {
  try {
    await requestJson(`/telehealth/visits/${encodeURIComponent(room)}/${action}`, {
      method: 'POST',
      body,
      failsOn: 'status',
    })
    return null
  } catch (error) {
    if (error instanceof ApiError) return error
    throw error
  }
}

/**
 * Closes the earlier visit in a clinic's room and starts a new one. Returns why that failed; null
 * if a reload now leads into the new visit.
 */
export async function startNewVisit(
  room: string,
  sessionId: string | null,
  clinicId: string,
): Promise<string | null> {
  const failure = await post(room, 'start-new', { sessionId, clinicId: clinicId || null })
  if (!failure) return null
  const { status, code } = failure
  if (status === 403) return text('Your access to this room has changed. Please contact the clinic.')
  if (status !== 409) return text('The earlier visit could not be closed yet. Please try again.')
  if (code === 'session_changed' || code === 'clinic_selection_required') return null
  return code === 'no_verified_clinic'
    ? text('No verified clinic is available. Please contact the clinic.')
    : text('Choose an available clinic and try again.')
}

/**
 * Ends a visit whose connection cannot be recovered. Returns why that failed; null when it is over.
 */
export async function endRecoveringVisit(room: string): Promise<string | null> {
  const failure = await post(room, 'end-recovery')
  if (!failure) return null
  if (failure.status === 403) return text('Only a clinic manager can end this visit.')
  return failure.status === 409
    ? text(
        'This visit cannot be ended while its connection is recovering. Try rejoining or contact the clinic.',
      )
    : text('The visit could not be ended securely. Please try again.')
}
