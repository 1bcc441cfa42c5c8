import { isMobileRuntime } from '@/lib/platform/device'
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { LocalTrack } from '@/realtime/media/tracks'
import {
  getCameraMarks,
  getProvenPolicy,
  isMobileCameraPolicyRollback,
  makeMobileCameraPolicyError,
} from '../camera/cameraMarks'
import { enforceSingleStreamOnPhone } from './dualStream'

/** The last step before a track is published: fails for a phone's camera that is not held to safe settings. */
export async function preparePhoneCamera(client: MediaClient, track: LocalTrack): Promise<void> {
  const marks = getCameraMarks(track)
  if (!marks || !isMobileRuntime()) return
  if (!(await enforceSingleStreamOnPhone(client))) {
    throw makeMobileCameraPolicyError('Single-stream mobile camera policy could not be enforced.')
  }
  await marks.prepareForPublish?.()
  if (!getProvenPolicy(track) && !isMobileCameraPolicyRollback()) {
    throw makeMobileCameraPolicyError(
      'Mobile camera encoder policy was not verified for the current capture track.',
    )
  }
}
