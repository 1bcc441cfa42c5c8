import { LOCAL_MEDIA_APP_ID, type MediaRole } from '@protocol/mediaSignaling'
import type { MediaUid } from '@protocol/mediaUids'
import type { Fault } from '../../ground/faults'
import type { Platform } from '../../platform'
import type { AdmissionGrant } from '../doors/admissionGrants'

type Sitting = Pick<AdmissionGrant, 'roomId' | 'sittingId'>
type Speaker = Pick<AdmissionGrant, 'participantId' | 'agoraUid'>

/** Whose client a token is for. It says who somebody is, never what they may: that is asked of the room each time. */
export type MediaHolder =
  /** Camera and microphone, companion, or screen share. */
  | ({
      is: 'person'
      /** As an attendee, if they watch from the Viewer. */ viewerId: string
    } & AdmissionGrant)
  /** What a person says, in another language. */
  | ({ is: 'voice' } & Sitting & Speaker)
  | ({ is: 'recorder' } & Sitting)
  /** Handed out by the controls for tests alone, for channels without a room. */
  | { is: 'tester' }

/** What a media token says; the media network lets nobody in without one that fits. */
export interface MediaTokenContent {
  appId: string
  channel: string
  uid: string
  holder: MediaHolder
  /** An audience listens and watches; it sends nothing. */
  role: MediaRole
  expiresAt: number
}

/** The room whose channel a token opens; empty for a channel of tests. */
export const roomIdOf = ({ holder }: Pick<MediaTokenContent, 'holder'>): string =>
  holder.is === 'tester' ? '' : holder.roomId

interface TokenWish {
  channel: string
  uid: MediaUid
  holder: MediaHolder
  role: MediaRole
  lifeMs?: number
}

type Ground = Pick<Platform, 'seals' | 'clock' | 'faults'>

const PURPOSE = 'media-token'
const LIFETIME_MS = 60 * 60_000

/** The key to one seat in one channel, for an hour unless the wish says otherwise. Pages read its end in seconds. */
export function issueMediaToken(
  { seals, clock, faults }: Ground,
  { channel, uid, holder, role, lifeMs = LIFETIME_MS }: TokenWish,
) {
  const shortLife = faults.switched('media.tokenLife', (fault) => isMeantFor(fault, { channel, uid }))
  const lifetimeMs = shortLife ? Number(shortLife.seconds) * 1000 : lifeMs
  const content: MediaTokenContent = {
    appId: LOCAL_MEDIA_APP_ID,
    channel,
    uid: String(uid),
    holder,
    role,
    expiresAt: clock.now() + lifetimeMs,
  }
  return {
    token: seals.seal(PURPOSE, content),
    appId: content.appId,
    expiresAt: Math.floor(content.expiresAt / 1000),
  }
}

/** What the token says, also when it has run out; null when it is not from here. */
export const openMediaToken = ({ seals }: Pick<Platform, 'seals'>, token: unknown) =>
  seals.open<MediaTokenContent>(PURPOSE, token)

/** Whether a fault strikes this seat: one that names no channel or uid strikes all of them. */
export function isMeantFor(fault: Fault, seat: { channel?: string | null; uid?: MediaUid | null }): boolean {
  const fits = (wanted: unknown, own: MediaUid | null | undefined) =>
    wanted === undefined || `${wanted as MediaUid}` === String(own)
  return fits(fault.channel, seat.channel) && fits(fault.uid, seat.uid)
}
