import { getNativePlatform } from '@/lib/platform/device'
import { Camera } from '@/realtime/engine/camera/Camera'
import type { ClientBinding, Engine } from '@/realtime/engine/core/Engine'
import type { LocalVideoTrack } from '@/realtime/media/tracks'

/**
 * On iOS the voice engine takes the page's camera away while it reconnects, and the track does not say so. A camera
 * that was on through such a gap is opened anew, unless the person has changed it meanwhile.
 */
export function followCameraHandBack({ on }: ClientBinding, engine: Engine): void {
  if (getNativePlatform() !== 'ios') return
  let taken: LocalVideoTrack | null = null
  on('connection-state-change', (state, before) => {
    const { camera, tracks } = engine
    if (before === 'CONNECTED') taken = engine.state.get().nativeVoiceMode ? tracks.videoTrack : null
    if (state !== 'CONNECTED') return
    const isOwed = taken !== null && taken === tracks.videoTrack
    taken = null
    if (isOwed && camera instanceof Camera) void camera.recover({ expectedInterruption: true })
  })
}
