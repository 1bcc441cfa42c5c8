import type { ScreenShareState } from '@protocol/room/records'

/** Names the room's shared picture, differently for each share; null while there is none to draw or point on. */
export const shareIdOf = ({
  isSharing,
  audioOnly,
  screenShareAgoraUid,
  startedAt,
}: ScreenShareState): string | null =>
  isSharing && !audioOnly ? `${screenShareAgoraUid}:${startedAt}` : null
