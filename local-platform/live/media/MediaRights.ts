import type { SendState } from '@protocol/mediaSignaling'

/** What a client may do in its channel at this moment. */
export interface MediaRights {
  /** The most that reaches the others of what the client sends. */
  audio: SendState
  video: SendState
  /** Its person is backstage: seen and heard by others there and by those who run the room. */
  isBackstage: boolean
  /** Whom it may receive: those on stage, those backstage as well, or nobody. */
  hears: 'stage' | 'backstage' | 'nobody'
  /** Only watches: no other client knows of this one, whatever it calls itself. */
  isAudience?: boolean
}

/**
 * "waiting" is somebody whom the door has let in and who has no place in the room yet, or any more: their client may
 * stay connected, but it neither hears nor is heard, and nobody knows of it. "out" ends it.
 */
export type MediaVerdict = MediaRights | 'waiting' | 'out'

const ORDER: readonly SendState[] = ['off', 'disabled', 'muted', 'on']

/** What reaches others of a medium that a client sends. */
export const limitTo = (most: SendState, sent: SendState): SendState =>
  ORDER.indexOf(sent) > ORDER.indexOf(most) ? most : sent

/** Whether one hears and sees the other, as far as that one sends anything. */
export const mayReceive = ({ hears }: MediaRights, sender: Pick<MediaRights, 'isBackstage'>): boolean =>
  hears === 'backstage' || (hears === 'stage' && !sender.isBackstage)

const EARS: readonly (MediaRights['hears'] | undefined)[] = [undefined, 'nobody', 'stage', 'backstage']

export const hearsMore = (before: MediaRights | null, now: MediaRights | null): boolean =>
  EARS.indexOf(now?.hears) > EARS.indexOf(before?.hears)

export const isSameRights = (one: MediaRights | null, other: MediaRights | null): boolean =>
  one === other ||
  (one !== null &&
    other !== null &&
    (['audio', 'video', 'isBackstage', 'hears', 'isAudience'] as const).every(
      (key) => one[key] === other[key],
    ))
