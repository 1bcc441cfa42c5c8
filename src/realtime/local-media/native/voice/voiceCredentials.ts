/*
 * Finds the token, channel and uid with which the engine joins. A native client with a token in
 * its channel supplies them directly; otherwise the session's `nativeVoiceToken` is asked, and its
 * answer is read field by field with the session's values as fallback. A failed request gives a
 * null token instead of an error, so callers must check `token`.
 */
import { idText, numberOf, recordOf, textOf } from '@protocol/fields'
import type { MediaUid } from '@protocol/mediaUids'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { NativeVoice } from './NativeVoice'

export interface VoiceCredentials {
  token: string
  appId: string
  channel: string
  uid: MediaUid
  mayPublish: boolean
  expiresAtMs: number
}

interface NoCredentials {
  token: null
  /** The server said no; asking again would not help. */
  isRefused: boolean
  details: object
}

const REFUSALS = [400, 401, 403]

/** A native client has a seat, which the call takes. Beside a web client the voice needs one of its own. */
export async function fetchNativeVoiceCredentials({
  engine,
  mediaClient,
}: NativeVoice): Promise<VoiceCredentials | NoCredentials> {
  if (mediaClient?.channel?.token) {
    const { token, appId, channelName, uid } = mediaClient.channel
    return {
      token,
      appId,
      channel: channelName,
      uid,
      mayPublish: mediaClient.role !== 'audience',
      expiresAtMs: Infinity,
    }
  }
  const { nativeVoiceToken, channelName, appId } = engine.inputs.get()
  const ownUid = engine.localUid() ?? 0
  // A rejected request becomes an answer without a status, so it does not count as a refusal and
  // may be tried again.
  const answer = recordOf(
    await nativeVoiceToken?.(channelName ?? '', ownUid).catch((error: unknown) => ({
      err: errorMessageOf(error),
    })),
  )
  const { token, status, code, err } = answer
  if (!textOf(token))
    return { token: null, isRefused: REFUSALS.includes(numberOf(status)), details: { code, status, err } }
  // `expiresAt` is in seconds: 1_700 becomes 1_700_000 ms. Missing or zero means no known end,
  // hence Infinity.
  return {
    token: textOf(token),
    appId: textOf(answer.appId) || (appId ?? ''),
    channel: textOf(answer.mediaChannel) || textOf(answer.channelName) || (channelName ?? ''),
    uid: Number(idText(answer.uid) || ownUid),
    mayPublish: answer.rtcRole !== 'subscriber',
    expiresAtMs: numberOf(answer.expiresAt) * 1000 || Infinity,
  }
}
