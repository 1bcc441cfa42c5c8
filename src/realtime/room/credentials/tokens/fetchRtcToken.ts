import type { MediaUid } from '@protocol/mediaUids'
import { readRetryAfter } from '@/lib/api/readRetryAfter'
import { logger } from '@/lib/logging/logger'
import { appParams } from '@/lib/settings/appParams'
import { textOrNull } from '../../records/fields'
import {
  clearRoomAdmissionGrants,
  getAdmissionGrantFor,
  getLiveAdmissionGrant,
  getRetiredAdmissionGrant,
  rememberAdmissionGrant,
  retireAdmissionGrant,
  visitAdmissionGrant,
} from '../admissionGrants'
import { visitInviteHeaders } from '../clinic/visitInvite'
import { warmHandoffHeaders } from '../clinic/warmHandoffClaim'
import { registrationDeviceFields } from '../registration/registrationDevice'
import { rememberRemovalHold } from '../removalHold'
import { readRoomPasswordToken } from '../roomPassword'
import type { MediaToken, MediaTokenRefusal, MediaTokenResult } from './MediaTokenResult'
import {
  messageOr,
  grantHeader,
  postForToken,
  type TokenReply,
  type TokenRequestOptions,
} from './postForToken'

export interface RtcTokenOptions extends TokenRequestOptions {
  /** The Viewer asks as "audience". */
  role?: string
  sessionType?: string
  email?: string | null
  participantId?: string | null
  /** At a shared computer, the next person may have the id of the one before: the door tells them apart by the name. */
  participantName?: string
  /** Enters the room anew, not as somebody who was inside. */
  freshRoomEntry?: boolean
  registrationToken?: string | null
  webinarId?: string | null
  parentChannelName?: string | null
  parentAdmissionGrant?: string | null
  viewerAdmissionToken?: string | null
  /** Shows the grant of the room's last meeting, also one from before a reload. */
  reuseRetiredAdmission?: boolean
  /** Keeps the grant of a meeting that ended for the room's next one. */
  preserveEndedAdmission?: boolean
}

const NO_TOKEN = 'Failed to get Agora token'

function logAppIdMatch(label: string, appId: string): void {
  const ours = appParams.agoraAppId
  const ids = `frontendAppId=${ours || '(empty)'} backendAppId=${appId}`
  logger.info(`[Agora][Config] ${label}: ${ids} match=${ours === appId}`)
}

function toRefusal(reply: TokenReply['reply'], status: number, retryAfterMs: number | null, err: string) {
  const { registrationEmailsEnabled, clinics } = reply
  return {
    token: null,
    appId: null,
    uid: null,
    admissionGrant: null,
    code: textOrNull(reply.code),
    reason: textOrNull(reply.reason),
    seatMoved: reply.seatMoved === true,
    status,
    retryAfterMs,
    recoverySessionId: textOrNull(reply.recoverySessionId),
    clinicSelectionRequired: reply.clinicSelectionRequired === true,
    registrationRefusal: textOrNull(reply.registrationRefusal),
    registrationEmailsEnabled:
      typeof registrationEmailsEnabled === 'boolean' ? registrationEmailsEnabled : undefined,
    clinics: Array.isArray(clinics) ? (clinics as Record<string, unknown>[]) : [],
    err,
  } satisfies MediaTokenRefusal
}

function readRefusal({ response, reply }: TokenReply): MediaTokenRefusal {
  const retryAfter = readRetryAfter(response.headers)
  const retryAfterMs = retryAfter === undefined ? null : retryAfter * 1_000
  return toRefusal(reply, response.status, retryAfterMs, textOrNull(reply.error) ?? NO_TOKEN)
}

function acceptToken(
  token: string,
  reply: TokenReply['reply'],
  channelName: string,
  uid: MediaUid,
): MediaToken {
  const givenUid = typeof reply.uid === 'number' || typeof reply.uid === 'string' ? reply.uid : uid
  const admissionGrant = textOrNull(reply.admissionGrant)
  rememberAdmissionGrant(channelName, givenUid, admissionGrant)
  return {
    token,
    appId: textOrNull(reply.appId),
    uid: givenUid,
    mediaChannel: textOrNull(reply.mediaChannel) ?? channelName,
    admissionGrant,
    admissionSessionId: textOrNull(reply.admissionSessionId),
    code: null,
    err: null,
  }
}

/** Drops a grant that the server no longer takes; true when asking once more without it may help. */
function dropRefusedGrant(
  { code, reason }: MediaTokenRefusal,
  channelName: string,
  grant: string,
  preserveEnded: boolean,
): boolean {
  if (code !== 'ADMISSION_GRANT_REQUIRED') return false
  // Another grant may have come while the server answered.
  const held = getLiveAdmissionGrant(channelName)
  if (reason === 'meeting_ended' && preserveEnded) {
    if (held === grant) retireAdmissionGrant(channelName)
    return false
  }
  if (held === null || held === grant) clearRoomAdmissionGrants(channelName)
  return reason === 'place_expired'
}

async function askForToken(
  channelName: string,
  uid: MediaUid,
  options: RtcTokenOptions,
): Promise<MediaTokenResult> {
  const { participantId, registrationToken, reuseRetiredAdmission, preserveEndedAdmission = false } = options
  const grant =
    getAdmissionGrantFor(channelName, uid) ??
    getRetiredAdmissionGrant(channelName, uid, reuseRetiredAdmission)
  const visitGrant = visitAdmissionGrant(channelName)
  const answer = await postForToken('', {
    signal: options.signal,
    omitAuth: options.omitAuth,
    inCall: false,
    headers: {
      ...grantHeader(grant),
      ...(visitGrant ? { 'X-Halvo-Visit-Admission': visitGrant } : {}),
      ...warmHandoffHeaders(channelName),
      ...visitInviteHeaders(channelName, participantId),
    },
    body: {
      channelName,
      uid,
      role: options.role,
      sessionType: options.sessionType,
      email: options.email,
      participantId,
      participantName: options.participantName,
      freshRoomEntry: options.freshRoomEntry || undefined,
      registrationToken,
      ...registrationDeviceFields(registrationToken),
      webinarId: options.webinarId,
      parentChannelName: options.parentChannelName,
      parentAdmissionGrant: options.parentAdmissionGrant,
      roomPasswordToken: readRoomPasswordToken(channelName),
      admissionGrant: grant,
      visitAdmissionGrant: visitGrant,
      viewerAdmissionToken: options.viewerAdmissionToken,
    },
  })
  const appId = textOrNull(answer.reply.appId)
  if (appId) logAppIdMatch('rtc-token', appId)
  const token = textOrNull(answer.reply.token)
  if (token) return acceptToken(token, answer.reply, channelName, uid)
  const refusal = readRefusal(answer)
  if (refusal.code === 'PARTICIPANT_RECENTLY_REMOVED') rememberRemovalHold(channelName, refusal.retryAfterMs)
  const mayAskAgain = !!grant && dropRefusedGrant(refusal, channelName, grant, preserveEndedAdmission)
  return mayAskAgain ? askForToken(channelName, uid, options) : refusal
}

/**
 * Asks at a room's door for the token of its media channel. Never rejects. The grant in the answer is kept: it lets the
 * page join the room. Waits as long as the room's server cannot answer; the caller's signal ends that.
 */
export async function fetchRtcToken(
  channelName: string,
  uid: MediaUid = 1,
  options: RtcTokenOptions = {},
): Promise<MediaTokenResult> {
  try {
    return await askForToken(channelName, uid, options)
  } catch (error) {
    if (options.signal?.aborted) return toRefusal({}, 0, null, 'Agora token request canceled')
    logger.error('Error getting Agora token:', error)
    return toRefusal({}, 0, null, messageOr(error, NO_TOKEN))
  }
}

/** The same for pages without a media uid of their own: the server names one in its answer. */
export function requestRtcToken(
  channelName: string,
  uid: MediaUid = 0,
  options: RtcTokenOptions = {},
): Promise<MediaTokenResult> {
  return fetchRtcToken(channelName, uid, options)
}
