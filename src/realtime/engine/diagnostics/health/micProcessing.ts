/*
 * Compares the echo, noise and gain processing asked of a microphone with the settings that its
 * browser track reports, and records the result when a new track appears. Changes of the engine's
 * state drive it: the subscriber picks out an audio track that differs from the last one it saw.
 * The record goes to the log and the breadcrumbs, and also into a diagnostic message when echo
 * cancellation was asked for but is off.
 */
import type { MediaUid } from '@protocol/mediaUids'
import { addDiagnosticBreadcrumb, captureDiagnosticMessage } from '@/lib/logging/diagnostics'
import { logger } from '@/lib/logging/logger'
import { classifyAudioDeviceLabel } from '@/realtime/local-media/devices/deviceLabels'
import { getAskedProcessing } from '@/realtime/local-media/microphone/openMicrophoneTrack'
import {
  getCaptureSettings,
  getOriginMediaStreamTrack,
  isTrackLive,
} from '@/realtime/local-media/surfaces/trackTools'
import type { LocalAudioTrack } from '@/realtime/media/tracks'
import type { Engine } from '../../core/Engine'
import { MOBILE_DIAG_CATEGORY } from './createMobileDiagLog'

const OPENED = '[Agora] Mic processing at open'

/**
 * Lives as long as the module, so a second engine does not report the same channel again.
 */
const reportedChannels = new Set<string>()

/** The processing that a running microphone was asked for, beside what the browser says it does. */
export function describeMicProcessing(track: LocalAudioTrack | null) {
  // A track that is no longer live counts as none, so the asked values come out as null, which
  // means unknown, while false is a real answer.
  const live = isTrackLive(track) ? track : null
  const asked = live && getAskedProcessing(live)
  const applied = getCaptureSettings(getOriginMediaStreamTrack(live))
  return {
    micAecAsked: asked?.AEC ?? null,
    micAecApplied: applied.echoCancellation ?? null,
    micAnsAsked: asked?.ANS ?? null,
    micAnsApplied: applied.noiseSuppression ?? null,
    micAgcAsked: asked?.AGC ?? null,
    micAgcApplied: applied.autoGainControl ?? null,
  }
}

/** Leaves a trace of each microphone, and reports once for a channel that the browser ignores the wish for echo cancellation. */
function recordMicProcessingAtOpen(
  track: LocalAudioTrack,
  occasion: { channel: string | null; uid: MediaUid | null; openSeq: number },
): void {
  const route = classifyAudioDeviceLabel(getOriginMediaStreamTrack(track)?.label ?? '')
  const record = { ...describeMicProcessing(track), route, ...occasion }
  logger.warn(OPENED, record)
  addDiagnosticBreadcrumb({ category: MOBILE_DIAG_CATEGORY, level: 'info', message: OPENED, data: record })
  // Microphones opened without a channel share one key, so they get one report between them.
  const channel = occasion.channel ?? 'no-channel'
  // Only an explicit false counts as ignored; null means the browser did not say, and gives no
  // report.
  if (!record.micAecAsked || record.micAecApplied !== false || reportedChannels.has(channel)) return
  reportedChannels.add(channel)
  captureDiagnosticMessage('[Agora] Echo cancellation asked for but reported off', {
    level: 'warning',
    tags: { mic_processing: 'aec-off', mic_route: route },
    contexts: { mic_processing: record },
  })
}

/** Records each microphone that the engine opens. */
export function recordMicrophones(engine: Engine) {
  let openSeq = 0
  let known: unknown = null
  const record = () => {
    const track = engine.tracks.audioTrack
    // A missing track leaves `known` as it is, so the same track coming back after a gap is not
    // recorded twice.
    if (!track || track === known) return
    known = track
    recordMicProcessingAtOpen(track, {
      channel: engine.inputs.get().channelName,
      uid: engine.localUid(),
      openSeq: ++openSeq,
    })
  }
  engine.state.subscribe(record)
}
