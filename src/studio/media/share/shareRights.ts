import type { Studio } from '../../state/Studio'

/** Why somebody may not share now. "loading": the room has not said yet what they may do. */
export type ShareDenial = 'locked' | 'demoted' | 'loading' | 'not-allowed'

/** Null while this person may share their screen. */
export function shareDenialOf(studio: Studio): ShareDenial | null {
  const { areControlsLocked, canPresent, canPublish } = studio.role.get()
  const { localScreenShareBlocked, screenShareAccessReady, hostControls } = studio.room.get()
  if (areControlsLocked) return 'locked'
  if (localScreenShareBlocked) return 'demoted'
  if (canPresent) return null
  if (!screenShareAccessReady) return 'loading'
  return canPublish && hostControls.allowGuestScreenShare ? null : 'not-allowed'
}
