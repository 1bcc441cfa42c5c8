interface CaptureFacts {
  intendedOn: boolean
  busy: boolean
  hasTrack: boolean
  nativeEnded: boolean
  /** By the operating system. */
  nativeMuted: boolean
}

export interface ForegroundFacts {
  mic: CaptureFacts & { force?: boolean; recoveryRequired?: boolean }
  camera: CaptureFacts & { forceDisabled?: boolean }
}

const isFree = ({ intendedOn, busy }: CaptureFacts) => intendedOn && !busy
const isBroken = ({ nativeEnded, nativeMuted }: CaptureFacts) => nativeEnded || nativeMuted

/** Which devices must be opened again when the page is back in front. */
export function decideForegroundRecovery({ mic, camera }: ForegroundFacts) {
  const needsMic = mic.hasTrack ? isBroken(mic) || !!mic.force : !!mic.recoveryRequired
  return {
    recoverMic: isFree(mic) && needsMic,
    recoverCamera: isFree(camera) && !camera.forceDisabled && camera.hasTrack && isBroken(camera),
  }
}
