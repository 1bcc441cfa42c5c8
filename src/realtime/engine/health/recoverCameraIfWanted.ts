interface CameraRecovery {
  waitForCleanup?: () => unknown
  getCameraIntent?: () => boolean
  isAudience?: () => boolean
  isForceDisabled?: () => boolean
  getAuthoritativeTrack?: () => unknown
  shouldAbort?: () => boolean
  recover?: () => unknown
}

/** Waits until the dead camera is cleared away, then recovers only if a camera is still wanted and missing. */
export async function recoverCameraIfWanted(steps: CameraRecovery): Promise<boolean> {
  await steps.waitForCleanup?.()
  if (steps.shouldAbort?.() || steps.getCameraIntent?.() !== true) return false
  if (steps.isAudience?.() || steps.isForceDisabled?.() || steps.getAuthoritativeTrack?.()) return false
  await steps.recover?.()
  return true
}
