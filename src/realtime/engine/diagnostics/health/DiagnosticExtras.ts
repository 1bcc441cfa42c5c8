/*
 * Gathers what a health sample needs from the device, the browser and the engine. Sources that
 * answer late are asked in `refresh` and kept in private fields; `get` is synchronous and joins
 * those kept answers with what it reads on the spot from tracks, inputs and state. A sample
 * therefore carries the late values of the last refresh that finished, or the initial ones before
 * that. `audioRouteChangeReason` is set from outside.
 */
import { numberOrNull, textOf } from '@protocol/fields'
import { createStillWanted, type StillWanted } from '@/lib/async/stillWanted'
import { getAudioSessionInfo, type AudioSessionInfo } from '@/lib/platform/audioSession'
import { getCameraMarks, getProvenPolicy } from '@/realtime/local-media/camera/cameraMarks'
import { getThermalCaptureCaps, type ThermalLevel } from '@/realtime/local-media/camera/thermalCaps'
import { classifyAudioDeviceLabel } from '@/realtime/local-media/devices/deviceLabels'
import { getDualStreamPolicy } from '@/realtime/local-media/publishing/dualStream'
import {
  getCaptureSettings,
  getOriginMediaStreamTrack,
  getSdkMediaStreamTrack,
  readSafely,
} from '@/realtime/local-media/surfaces/trackTools'
import { VIDEO_STREAM } from '@/realtime/media/MediaClient'
import type { LocalAudioTrack, LocalTrack, LocalVideoTrack } from '@/realtime/media/tracks'
import type { Engine } from '../../core/Engine'
import { readNativeThermalState } from '../../thermal/thermalSources'
import { describeMicProcessing } from './micProcessing'
import { summarizeOutboundVideo } from './summarizeOutboundVideo'

/**
 * Keeps an unknown flag apart from one that is known to be false.
 */
const flagOrNull = (value: unknown) => (typeof value === 'boolean' ? value : null)

function describeMicrophone(track: LocalAudioTrack | null) {
  const capture = getOriginMediaStreamTrack(track)
  // `micTrackState` tells three cases apart: 'none' without a local track, 'no-media-track' when
  // the local track has no browser track behind it, and otherwise the browser's own state, 'live'
  // or 'ended'.
  return {
    ...describeMicProcessing(track),
    micSampleRate: getCaptureSettings(capture).sampleRate ?? null,
    micTrackState: track ? (capture?.readyState ?? 'no-media-track') : 'none',
    audioRoute: capture?.label ? classifyAudioDeviceLabel(capture.label) : 'unknown',
  }
}

function describeCamera(track: LocalVideoTrack | null, level: ThermalLevel) {
  const { width = null, height = null, frameRate = null } = getCaptureSettings(getSdkMediaStreamTrack(track))
  // The policy is what the track is proven to follow, the desired caps are what the present
  // thermal level asks for; a sample shows both so that they can be compared. A track without a
  // proven policy gets the source 'unverified', and no track at all gives null.
  const policy = track && getProvenPolicy(track)
  const desired = track && { level, ...getThermalCaptureCaps(level) }
  return {
    cameraCaptureWidth: width,
    cameraCaptureHeight: height,
    cameraNativeFrameRate: frameRate,
    cameraPolicyLevel: policy?.level ?? null,
    cameraPolicyTargetFps: policy?.targetFrameRate ?? null,
    cameraPolicyMaxLongEdge: policy?.maxLongEdge ?? null,
    cameraPolicySource: track && (policy?.source ?? 'unverified'),
    cameraPolicyFailure: (track && getCameraMarks(track)?.policyFailure) ?? null,
    cameraDesiredLevel: desired?.level ?? null,
    cameraDesiredTargetFps: desired?.frameRate ?? null,
    cameraDesiredMaxLongEdge: desired?.maxLongEdge ?? null,
  }
}

const describeAudioSession = (session: AudioSessionInfo | null) => ({
  nativeOutputPort: textOf(session?.outputPort) || null,
  receiverRouting: flagOrNull(session?.receiverRouting),
  bluetoothOutput: flagOrNull(session?.bluetoothOutput),
  nativeOutputVolume: numberOrNull(session?.outputVolume),
  nativeSpeakerOn: flagOrNull(session?.speakerOn),
  audioSessionCategory: textOf(session?.category) || null,
  audioSessionMode: textOf(session?.mode) || null,
})

/** The browser's statistics of all the camera's senders; null where the media network does not hand them out. */
async function readSenderStatistics(track: LocalVideoTrack | null): Promise<unknown[] | null> {
  // A stream without a sender becomes an empty list, which `flatMap` drops.
  const senders = Object.values(VIDEO_STREAM).flatMap(
    (stream) => readSafely(() => track?.getRTCRtpTransceiver?.(stream)?.sender) ?? [],
  )
  // The set keeps a sender that serves two streams from being counted twice. If one `getStats`
  // call rejects, all reports are given up and the result is null, as it is without senders.
  const reports = await Promise.all([...new Set(senders)].map((sender) => sender.getStats())).catch(() => [])
  return reports.length > 0 ? reports.flatMap((report) => [...report.values()]) : null
}

/** What a health sample holds beside the media client's statistics. */
export class DiagnosticExtras {
  audioRouteChangeReason: number | null = null
  readonly #engine: Engine
  readonly #refreshes: StillWanted
  #audioSession: AudioSessionInfo | null = null
  #thermalState: number | null = null
  /**
   * `capture` records which media track the counters were taken from.
   */
  #outbound = { capture: null as MediaStreamTrack | null, ...summarizeOutboundVideo(null) }

  constructor(engine: Engine, signal: AbortSignal) {
    this.#engine = engine
    this.#refreshes = createStillWanted(signal)
  }

  /** Asks for what takes time to answer; the next sample has it. */
  async refresh(): Promise<void> {
    const wanted = this.#refreshes.begin()
    const { videoTrack } = this.#engine.tracks
    const capture = getSdkMediaStreamTrack(videoTrack)
    // Nothing is stored until all three have answered. If one rejects, so does this method, and
    // the fields keep their earlier values.
    const [report, audioSession, thermalState] = await Promise.all([
      readSenderStatistics(videoTrack),
      getAudioSessionInfo(),
      readNativeThermalState(),
    ])
    // Must come before the first assignment, so that answers to an aborted refresh change nothing.
    if (wanted.aborted) return
    // Counters carry over only while the camera's media track is the same one; a new track starts
    // from null instead of being measured against another track's totals.
    const counters = this.#outbound.capture === capture ? this.#outbound.videoOutboundCounters : null
    this.#outbound = { capture, ...summarizeOutboundVideo(report, counters) }
    this.#audioSession = audioSession
    this.#thermalState = thermalState
  }

  get() {
    const { tracks, client, inputs, state, thermalLevel } = this.#engine
    // The track and the counters only serve the next refresh, so they are taken out of what the
    // sample shows.
    const { capture: _capture, videoOutboundCounters: _counters, ...outbound } = this.#outbound
    // Being in the client's list is not enough: a muted or disabled track counts as not sent,
    // which also keeps the rules for lost audio and video quiet.
    const isSent = (track: LocalTrack | null) =>
      !!track && !!client?.localTracks.includes(track) && !track.muted && track.enabled
    // An unknown policy stays null, and `dualStreamEnabled` with it; 'single' and 'dual-failed'
    // make that flag false.
    const dualStreamPolicy = (client && getDualStreamPolicy(client)) ?? null
    return {
      ...describeMicrophone(tracks.audioTrack),
      ...describeCamera(tracks.videoTrack, thermalLevel.get() as ThermalLevel),
      ...describeAudioSession(this.#audioSession),
      ...outbound,
      audioRouteChangeReason: this.audioRouteChangeReason,
      appOutputVolume: 100,
      speakerMuted: inputs.get().speakerMuted,
      micMuted: state.get().microphoneMutedByUser,
      thermalState: this.#thermalState,
      publishingAudio: isSent(tracks.audioTrack),
      publishingVideo: isSent(tracks.videoTrack),
      dualStreamPolicy,
      dualStreamEnabled: dualStreamPolicy && !['single', 'dual-failed'].includes(dualStreamPolicy),
    }
  }
}

export type MobileDiagnosticsExtras = ReturnType<DiagnosticExtras['get']>
