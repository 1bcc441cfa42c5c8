import { LOCAL_MEDIA_APP_ID } from '@protocol/mediaSignalling'
import type { Platform } from '../platform'

/** What a media token says; the media network lets nobody in without one that fits. */
export interface MediaTokenContent {
  appId: string
  channel: string
  uid: string
  /** An audience listens and watches; it sends nothing. */
  role: 'host' | 'audience'
  expiresAt: number
}

const LIFETIME_MS = 60 * 60_000

export function issueMediaToken(
  { seals, clock }: Pick<Platform, 'seals' | 'clock'>,
  { channel, uid, role }: Pick<MediaTokenContent, 'channel' | 'uid' | 'role'>,
): { token: string; appId: string; expiresAt: number } {
  const content: MediaTokenContent = {
    appId: LOCAL_MEDIA_APP_ID,
    channel,
    uid,
    role,
    expiresAt: clock.now() + LIFETIME_MS,
  }
  return {
    token: seals.seal('media-token', content),
    appId: content.appId,
    expiresAt: content.expiresAt,
  }
}

/** What the token says, or null when it is not from here or has run out. */
export function readMediaToken(
  { seals, clock }: Pick<Platform, 'seals' | 'clock'>,
  token: unknown,
): MediaTokenContent | null {
  const content = seals.open<MediaTokenContent>('media-token', token)
  return content && content.expiresAt > clock.now() ? content : null
}
