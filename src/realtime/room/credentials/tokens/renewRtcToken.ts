import { isScreenShareUid, type MediaUid } from '@protocol/mediaUids'
import { logger } from '@/lib/logging/logger'
import { textOrNull } from '../../records/fields'
import { getAdmissionGrantFor, getLiveAdmissionGrant, rememberAdmissionGrant } from '../admissionGrants'
import { visitInviteHeaders } from '../clinic/visitInvite'
import { warmHandoffHeaders } from '../clinic/warmHandoffClaim'
import { registrationDeviceFields } from '../registration/registrationDevice'
import { messageOr, grantHeader, postForToken, type TokenRequestOptions } from './postForToken'

export interface RenewalOptions extends TokenRequestOptions {
  /** The grant to show instead of the one that is held. */
  admissionGrant?: string | null
  sessionType?: string
  participantId?: string | null
  registrationToken?: string | null
  webinarId?: string | null
  parentChannelName?: string | null
  parentAdmissionGrant?: string | null
  viewerAdmissionToken?: string | null
}

export interface RenewedToken {
  token: string
  appId: string | null
  mediaChannel: string
  /** When the token runs out, as the server wrote it. */
  expiresAt: unknown
  admissionGrant: string | null
  err: null
}

export interface RenewalRefusal {
  token: null
  appId: null
  status: number
  err: string
  code?: string | null
  reason?: string | null
}

/**
 * Gets a fresh media token inside a call, and the first token of a person's screen share: then `uid` is the share's.
 * Never rejects.
 */
export async function renewRtcToken(
  channelName: string,
  uid: MediaUid = 1,
  options: RenewalOptions = {},
): Promise<RenewedToken | RenewalRefusal> {
  const { signal, omitAuth, participantId, registrationToken } = options
  const grant =
    options.admissionGrant || getAdmissionGrantFor(channelName, uid) || getLiveAdmissionGrant(channelName)
  try {
    const { response, reply } = await postForToken('/renew', {
      signal,
      omitAuth,
      inCall: true,
      headers: {
        ...grantHeader(grant),
        ...warmHandoffHeaders(channelName),
        ...visitInviteHeaders(channelName, participantId),
      },
      body: {
        channelName,
        uid,
        sessionType: options.sessionType,
        participantId,
        registrationToken,
        ...registrationDeviceFields(registrationToken),
        webinarId: options.webinarId,
        parentChannelName: options.parentChannelName,
        parentAdmissionGrant: options.parentAdmissionGrant,
        admissionGrant: grant,
        viewerAdmissionToken: options.viewerAdmissionToken,
      },
    })
    const token = textOrNull(reply.token)
    if (!token) {
      const err = textOrNull(reply.error) ?? 'Failed to renew Agora token'
      const { code, reason } = reply
      return {
        token: null,
        appId: null,
        status: response.status,
        err,
        code: textOrNull(code),
        reason: textOrNull(reason),
      }
    }
    const admissionGrant = textOrNull(reply.admissionGrant)
    // A share's grant must not take the place of the person's own, without which the page could not join again.
    if (!isScreenShareUid(uid)) rememberAdmissionGrant(channelName, uid, admissionGrant)
    return {
      token,
      appId: textOrNull(reply.appId),
      mediaChannel: textOrNull(reply.mediaChannel) ?? channelName,
      expiresAt: reply.expiresAt,
      admissionGrant,
      err: null,
    }
  } catch (error) {
    logger.error('Error renewing Agora token:', error)
    return {
      token: null,
      appId: null,
      status: 0,
      err: messageOr(error, 'Failed to renew Agora token'),
    }
  }
}
