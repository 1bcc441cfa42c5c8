import { BUILD_ENV } from '@/lib/settings/buildEnv'
import type { ClientBinding, Engine } from '../core/Engine'
import type { Receiving } from '../receiving/Receiving'
import { REMOTE_AUDIO_TICK_MS, STUCK_VIDEO_TICK_MS } from '../timings'
import { RemoteAudioWatchdog } from './RemoteAudioWatchdog'
import { StuckVideoWatchdog } from './StuckVideoWatchdog'

/** Watches what one client receives, for as long as it is bound. */
export function startWatchdogs(engine: Engine, receiving: Receiving, { client, every, on }: ClientBinding) {
  // The phone's own engine plays the sound, and its client proves every picture.
  if (client.isNativeEngineClient) return
  if (BUILD_ENV.REMOTE_AUDIO_WATCHDOG !== '0') {
    const audio = new RemoteAudioWatchdog(engine, receiving)
    every(REMOTE_AUDIO_TICK_MS, () => audio.tick())
  }
  if (BUILD_ENV.STUCK_VIDEO_WATCHDOG !== '0' && !receiving.direct) {
    const video = new StuckVideoWatchdog(engine, receiving)
    every(STUCK_VIDEO_TICK_MS, () => video.tick())
    on('user-unpublished', ({ uid }, type) => type === 'video' && video.forget(String(uid)))
  }
}
