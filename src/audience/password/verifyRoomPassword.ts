/*
 * Sends a room password to the server and turns the outcome into a token or a sentence to show. A
 * refusal can come as an answer or as a thrown `ApiError`, and on both paths the server's own
 * message wins over the fixed texts.
 */
import { textOf } from '@protocol/fields'
import { ApiError } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { getRegistrationDeviceId } from '@/realtime/room/credentials/registration/registrationDevice'

const WRONG = text('Incorrect room password')
const NOT_CHECKED = text('Could not verify password. Please try again.')

export type PasswordVerdict = { accessToken: string } | { refusal: string }

/**
 * Tells a failed check from a wrong password: 429 and 502 lead to `NOT_CHECKED`, 401 to `WRONG`.
 */
const isServerInTrouble = (status: number) => [0, 408, 429].includes(status) || status >= 500

/** Asks whether a password opens a room. It is sent exactly as typed: blanks may belong to it. */
export async function verifyRoomPassword(name: string, password: string): Promise<PasswordVerdict> {
  try {
    const body = { name, password, registrationDevice: getRegistrationDeviceId() }
    const request = { method: 'POST', body, token: null, failsOn: 'status' } as const
    const answer = await requestJson('/element/verify-room-password', request)
    return answer.valid === true
      ? { accessToken: textOf(answer.accessToken) }
      : { refusal: textOf(answer.message) || WRONG }
  } catch (error) {
    // Other errors pass through, so that they don't read as a wrong password.
    if (!(error instanceof ApiError)) throw error
    return {
      refusal: textOf(error.payload.message) || (isServerInTrouble(error.status) ? NOT_CHECKED : WRONG),
    }
  }
}
