import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import { getAudioSessionInfo, setAudioSessionBluetoothMic } from '@/lib/platform/audioSession'
import { isMobileRuntime } from '@/lib/platform/device'
import type { MediaEngine, MicrophoneOptions } from '@/realtime/media/MediaEngine'
import { errorMessageOf, isDeviceNotFoundError } from '@/realtime/media/mediaErrors'
import type { LocalAudioTrack } from '@/realtime/media/tracks'
import {
  audioInputsOf,
  type DeviceList,
  findDevice,
  isPlaceholderId,
  isPseudoDeviceId,
} from '../devices/deviceEntries'
import {
  classifyAudioDeviceLabel,
  isContinuityMicLabel,
  isEarpieceMicLabel,
  isSpeakerphoneDevice,
} from '../devices/deviceLabels'
import { listDevices } from '../devices/enumerateDevices'
import { isAndroidApp, pickNonEarpieceMicrophone } from '../devices/microphoneChoice'
import { captureEndedError, retryCaptureOnce } from '../publishing/boundedCapture'
import { logMediaTrace } from '../surfaces/mediaTrace'
import {
  closeTrackQuietly,
  getCaptureSettings,
  getOriginMediaStreamTrack,
  getTrackDeviceId,
  isTrackLive,
} from '../surfaces/trackTools'
import {
  type AudioProcessingSettings,
  declaredSampleRate,
  isBluetoothRoute,
  type MicrophoneTrackConfig,
  resolveBluetoothDenoiserBypass,
  wantsNoiseSuppression,
} from './audioProcessing'
import { prepareAiDenoiserExtension } from './denoiser/aiDenoiser'

const PREPARATION_TIMEOUT_MS = 3_000
const CONTINUITY_SWITCH_TIMEOUT_MS = 3_000

export interface OpenedMicrophone {
  track: LocalAudioTrack
  /** The wanted microphone is gone, and this is the system's default. */
  usedFallback: boolean
  /** The caller attaches the AI denoiser. */
  takesDenoiser: boolean
}

const askedProcessing = new WeakMap<LocalAudioTrack, MicrophoneOptions>()

/** The processing that a microphone was opened with. */
export const getAskedProcessing = (track: LocalAudioTrack) => askedProcessing.get(track)

/** Whether the browser says that it processes a microphone otherwise than it was asked to. Some say nothing. */
export function isProcessedOtherwise(track: LocalAudioTrack): boolean {
  const { AEC, AGC, ANS } = askedProcessing.get(track) ?? {}
  const applied = getCaptureSettings(getOriginMediaStreamTrack(track))
  const pairs = [
    [AEC, applied.echoCancellation],
    [AGC, applied.autoGainControl],
    [ANS, applied.noiseSuppression],
  ]
  return pairs.some(([wish, is]) => wish !== undefined && is !== undefined && wish !== !!is)
}

const labelOf = (track: LocalAudioTrack) => getOriginMediaStreamTrack(track)?.label ?? ''

const listInputs = async (): Promise<DeviceList> => audioInputsOf(await listDevices().catch(() => []))

/** Runs before every capture, because a microphone that is opened without the denoiser never gets it. */
export async function prepareMicrophoneCapture(
  media: MediaEngine,
  settings: AudioProcessingSettings,
): Promise<void> {
  const preparing = Promise.all([
    wantsNoiseSuppression(settings) && prepareAiDenoiserExtension(media),
    setAudioSessionBluetoothMic(settings.bluetoothHeadsetMic !== false),
  ])
  await withDeadline(preparing, PREPARATION_TIMEOUT_MS)
}

const mayBeUnsuitable = (label: string) =>
  isContinuityMicLabel(label) || (isAndroidApp() && isEarpieceMicLabel(label))

/** The microphone to take in place of one that a nearby phone lends, or of an earpiece beside a speakerphone. */
function findBetterMicrophone(label: string, inputs: DeviceList): string | undefined {
  if (!mayBeUnsuitable(label) || (!isContinuityMicLabel(label) && !inputs.some(isSpeakerphoneDevice)))
    return undefined
  return (
    pickNonEarpieceMicrophone(inputs, { preferSpeakerphoneOverEarpiece: isAndroidApp() })?.deviceId ||
    undefined
  )
}

/** Opens another microphone and closes the first. When that fails or is late, the first one stays. */
async function exchange(media: MediaEngine, track: LocalAudioTrack, options: MicrophoneOptions) {
  try {
    const opening = media.createMicrophoneAudioTrack(options)
    const next = await withDeadline(opening, CONTINUITY_SWITCH_TIMEOUT_MS, closeTrackQuietly)
    if (next === TIMED_OUT) throw new Error('it timed out')
    closeTrackQuietly(track)
    return next
  } catch (error) {
    logger.warn('[Agora] Microphone could not be exchanged; keeping original track:', errorMessageOf(error))
    return track
  }
}

/** Before the permission a page sees no labels, so the default can only be judged once it is open. */
async function switchOffContinuityCapture(
  media: MediaEngine,
  track: LocalAudioTrack,
  options: MicrophoneOptions,
) {
  const label = labelOf(track)
  const microphoneId = mayBeUnsuitable(label) && findBetterMicrophone(label, await listInputs())
  return microphoneId ? exchange(media, track, { ...options, microphoneId }) : track
}

function reportCapture(track: LocalAudioTrack, route: string, options: MicrophoneOptions) {
  const { sampleRate } = getCaptureSettings(getOriginMediaStreamTrack(track))
  const declared = declaredSampleRate(options.encoderConfig)
  logMediaTrace('mic-open-done', { route, sampleRate, ...options })
  if (declared && sampleRate && declared !== sampleRate) {
    logger.warn('[Agora] Mic sample-rate mismatch detected', { declared, sampleRate, route })
  }
  if (!isMobileRuntime() && !isBluetoothRoute(route)) return
  logger.warn('[Agora] Mobile microphone capture', { route, sampleRate, ...options })
  void getAudioSessionInfo().then(
    (info) => info && logger.warn('[Agora] iOS audio session at mic capture', info),
  )
}

/** Opens the wanted microphone, or a suitable default when none is wanted or the wanted one is gone. */
export async function openMicrophoneTrack(
  media: MediaEngine,
  { preferAIDenoiser, ...options }: MicrophoneTrackConfig,
  wantedId?: string | null,
): Promise<OpenedMicrophone> {
  logMediaTrace('mic-open-start', options)
  const explicitId = wantedId && wantedId !== 'default' && !isPlaceholderId(wantedId) ? wantedId : undefined
  const inputs = await listInputs()
  const processingFor = (label: string) =>
    resolveBluetoothDenoiserBypass(classifyAudioDeviceLabel(label), preferAIDenoiser, options)
  let asked = options
  const open = (id?: string, label = findDevice(inputs, id ?? 'default')?.label ?? '') => {
    asked = processingFor(label).audioConfig
    return retryCaptureOnce(() =>
      media.createMicrophoneAudioTrack({ ...asked, ...(id && { microphoneId: id }) }),
    )
  }

  const defaultLabel = inputs.find(({ deviceId }) => isPseudoDeviceId(deviceId))?.label ?? ''
  let microphoneId = explicitId ?? findBetterMicrophone(defaultLabel, inputs)
  let track = await open(microphoneId).catch((error: unknown) => {
    if (!microphoneId || !isDeviceNotFoundError(error)) throw error
    microphoneId = undefined
    return open()
  })
  if (!microphoneId) track = await switchOffContinuityCapture(media, track, asked)

  const label = labelOf(track)
  const { bypassAIDenoiser, audioConfig } = processingFor(label)
  if (audioConfig.ANS !== asked.ANS) {
    // The device's name is known only now, and asks for other processing. An open device would keep
    // the old one.
    const sameId = microphoneId ?? getTrackDeviceId(track) ?? undefined
    closeTrackQuietly(track)
    track = await open(sameId, label)
  }
  if (!isTrackLive(track)) {
    closeTrackQuietly(track)
    throw captureEndedError('Microphone capture ended during setup')
  }
  askedProcessing.set(track, audioConfig)
  reportCapture(track, classifyAudioDeviceLabel(label), audioConfig)
  return {
    track,
    usedFallback: !!explicitId && !microphoneId,
    takesDenoiser: preferAIDenoiser && !bypassAIDenoiser,
  }
}
