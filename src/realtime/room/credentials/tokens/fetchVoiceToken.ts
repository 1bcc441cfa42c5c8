/*
 * Asks the token endpoint's voice path for a media token, showing an admission grant that the page
 * already holds. Each outcome of the request becomes a plain object: callers tell success from
 * refusal by whether `token` is null. Unlike the other token requests, it stores no grant from the
 * answer.
 */
import type { MediaUid } from '@protocol/mediaUids'
import { textOrNull } from '../../records/fields'
import { getAdmissionGrantFor, getLiveAdmissionGrant } from '../admissionGrants'
import { messageOr, grantHeader, postForToken, type TokenRequestOptions } from './postForToken'

export interface VoiceToken {
  token: string
  appId?: string
  uid?: MediaUid
  code: null
  err: null
  status: number
  /** Whatever else the server sends for the phone's voice engine. */
  [field: string]: unknown
}

export interface VoiceTokenRefusal {
  token: null
  code: string | null
  err: string
  status: number
}

const NO_TOKEN = 'Failed to get voice token'

/** Gets the media token of a phone's own voice engine, inside a call. Never rejects. */
export async function fetchVoiceToken(
  channelName: string,
  uid: MediaUid,
  { participantId, ...options }: TokenRequestOptions & { participantId?: string | null } = {},
): Promise<VoiceToken | VoiceTokenRefusal> {
  // A uid without a grant of its own falls back on the room's live one.
  const admissionGrant = getAdmissionGrantFor(channelName, uid) ?? getLiveAdmissionGrant(channelName)
  try {
    const { response, reply } = await postForToken('/voice', {
      ...options,
      inCall: true,
      headers: grantHeader(admissionGrant),
      body: { channelName, participantId, admissionGrant },
    })
    const { status } = response
    const token = textOrNull(reply.token)
    // The reply is spread first, so a `status`, `code` or `err` sent by the server cannot replace
    // the values set here.
    if (token) return { ...reply, token, code: null, err: null, status }
    return { token: null, code: textOrNull(reply.code), err: textOrNull(reply.error) ?? NO_TOKEN, status }
  } catch (error) {
    // Status 0 marks a request that brought no usable answer, an aborted one included.
    return { token: null, code: null, err: messageOr(error, NO_TOKEN), status: 0 }
  }
}
