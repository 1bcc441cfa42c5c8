import type { MediaUid } from '@protocol/mediaUids'
import { translate } from '@/lib/language/translate'
import { getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { renewRtcToken } from '@/realtime/room/credentials/tokens/renewRtcToken'
import type { Studio } from '../../state/Studio'

const RENEWAL_TIMEOUT_MS = 8_000

/** The facts about the person that every request for a token contains. */
export function tokenOptionsOf(studio: Studio, channel: string) {
  const { room, participantId, name, user, email, sessionType, registrationToken, webinarId } =
    studio.entry.get()
  return {
    participantId,
    participantName: name,
    sessionType,
    omitAuth: user === null,
    email: email || undefined,
    registrationToken: registrationToken || undefined,
    webinarId: webinarId || undefined,
    ...(channel !== room.key && {
      parentChannelName: room.key,
      parentAdmissionGrant: getLiveAdmissionGrant(room.key),
    }),
  }
}

/** The channel's name at the door, which can differ from the one in the media engine. */
function askedChannelOf({ mediaAccess }: Studio, channel: string): string {
  const access = mediaAccess.get()
  return access.at === 'granted' && access.pass.channel === channel ? access.pass.requestedChannel : channel
}

/** Fetches the token under which a phone's own engine sends the voice. */
export async function askForVoiceToken(studio: Studio, channel: string, uid: MediaUid): Promise<object> {
  const { fetchVoiceToken } = await import('@/realtime/room/credentials/tokens/fetchVoiceToken')
  const asked = askedChannelOf(studio, channel)
  const { participantId, omitAuth } = tokenOptionsOf(studio, asked)
  return fetchVoiceToken(asked, uid, {
    participantId,
    omitAuth,
    signal: AbortSignal.timeout(RENEWAL_TIMEOUT_MS),
  })
}

/** Fetches a fresh token for a channel that the engine holds, for the person or for their screen share. */
export async function renewMediaToken(
  studio: Studio,
  channel: string,
  uid: MediaUid | null,
): Promise<string | null> {
  const { recorder, mediaUid } = studio.entry.get()
  if (recorder?.token) return recorder.token
  const asked = askedChannelOf(studio, channel)
  const signal = AbortSignal.timeout(RENEWAL_TIMEOUT_MS)
  const answer = await renewRtcToken(asked, uid ?? mediaUid, { ...tokenOptionsOf(studio, asked), signal })
  if (answer.token !== null) return answer.mediaChannel === channel ? answer.token : null
  const { code, reason, err } = answer
  if (code !== 'SCREEN_SHARE_BLOCKED' && reason !== 'demoted_from_admin') return null
  throw Object.assign(new Error(err || translate('Screen sharing is disabled for you in this session')), {
    shareRejection: { reason: reason ?? 'demoted_from_admin', code: code ?? 'SCREEN_SHARE_BLOCKED' },
  })
}
