/*
 * Asks the server whether a room can be joined by phone, and requests a code for one caller. A
 * failed request does not reject in either case: availability turns into false, and a code request
 * into an error text with a flag that tells the panel whether a code it already shows may stay.
 */
import { idText, numberOf, textOf } from '@protocol/fields'
import { ApiError } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
import { getUiLocale } from '@/lib/language/activeLocale'
import { text } from '@/lib/language/translate'
import { visitAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { takeVisitInviteToken } from '@/realtime/room/credentials/clinic/visitInvite'
import { getWarmHandoffCredentials } from '@/realtime/room/credentials/clinic/warmHandoffClaim'
import { registrationDeviceFields } from '@/realtime/room/credentials/registration/registrationDevice'
import { readRoomPasswordToken } from '@/realtime/room/credentials/roomPassword'

const NO_CODE = text('Could not get a phone code. Please try again.')
const CODE_LIFE_MS = 600_000

export interface DialInCaller {
  channelName: string
  name: string
  sessionType: string
  registrationToken?: string | null | undefined
  webinarId?: string | null | undefined
}

export interface PhoneCode {
  number: string
  code: string
  /**
   * Milliseconds, which the panel counts from the moment it shows the code.
   */
  expiresIn: number
}

/** Whether people can call into a room; false when that cannot be found out. */
export async function isDialInAvailable(
  channelName: string,
  webinarId: string | null | undefined,
  signal: AbortSignal,
) {
  // Without the check, a null webinarId would be sent as the text "null".
  const query = new URLSearchParams({ channelName, ...(webinarId ? { webinarId } : {}) })
  const answer = await requestJson(`/phone-dial-in/availability?${query}`, { signal }).catch(() => null)
  return answer?.available === true
}

export type PhoneCodeAnswer = { code: PhoneCode } | { error: string; keepsEarlierCode: boolean }

/** Asks for a code, with everything that would let this person in at the door. A refusal voids an earlier code. */
export async function requestPhoneCode(caller: DialInCaller): Promise<PhoneCodeAnswer> {
  const { channelName } = caller
  const body = {
    ...caller,
    roomPasswordToken: readRoomPasswordToken(channelName) ?? undefined,
    locale: getUiLocale(),
    visitAdmissionGrant: visitAdmissionGrant(channelName),
    visitInvite: takeVisitInviteToken(channelName),
    warmHandoff: getWarmHandoffCredentials(channelName),
    ...registrationDeviceFields(caller.registrationToken),
  }
  try {
    const answer = await requestJson('/phone-dial-in/code', { method: 'POST', body, failsOn: 'status' })
    const [number, code] = [idText(answer.number), idText(answer.code)]
    // The request went through but brought nothing usable, so an earlier code is not kept.
    if (!number || !code) return { error: NO_CODE, keepsEarlierCode: false }
    return { code: { number, code, expiresIn: numberOf(answer.expiresIn, CODE_LIFE_MS) } }
  } catch (error) {
    // Any other error tells nothing about a refusal, so the earlier code stays on screen.
    if (!(error instanceof ApiError)) return { error: NO_CODE, keepsEarlierCode: true }
    // Status 0, 429 and 500 upwards do not count as a refusal, so the earlier code is kept. A 403
    // matches none of them and drops it.
    const { status, payload } = error
    return {
      error: textOf(payload.error) || textOf(payload.message) || NO_CODE,
      keepsEarlierCode: status === 0 || status === 429 || status >= 500,
    }
  }
}
