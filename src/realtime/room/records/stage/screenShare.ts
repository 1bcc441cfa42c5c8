/*
 * Reads a received value as a screen share and derives from it the text that identifies the
 * picture. The record for no share comes from the same reading. The id joins the normalized uid
 * and start time, so a later start by the same screen gives a new id.
 */
import { recordOf } from '@protocol/fields'
import type { ScreenShareState } from '@protocol/room/records'
import { textOrNull } from '../fields'
import { toEpochMs } from '../session/recordingState'

export function normalizeScreenShareState(value: unknown): ScreenShareState {
  const share = recordOf(value)
  const isSharing = !!share.isSharing
  // audioOnly and isPaused hold only during a share, so a leftover isPaused: true beside
  // isSharing: false is cleared.
  return {
    isSharing,
    audioOnly: isSharing && share.audioOnly === true,
    isPaused: isSharing && !!share.isPaused,
    presenterId: textOrNull(share.presenterId),
    presenterAgoraUid: textOrNull(share.presenterAgoraUid),
    screenShareAgoraUid: textOrNull(share.screenShareAgoraUid),
    presenterName: textOrNull(share.presenterName),
    startedAt: toEpochMs(share.startedAt),
    ...(share.hasEndedForNext === true && { hasEndedForNext: true }),
  }
}

export const NO_SCREEN_SHARE: Readonly<ScreenShareState> = Object.freeze(
  normalizeScreenShareState({ isSharing: false }),
)

/** Names the room's shared picture, differently for each share; null while there is none to draw or point on. */
export const shareIdOf = ({
  isSharing,
  audioOnly,
  screenShareAgoraUid,
  startedAt,
}: ScreenShareState): string | null =>
  isSharing && !audioOnly ? `${screenShareAgoraUid}:${startedAt}` : null
