import { logger } from '@/lib/logging/logger'
import { getNativePlatform, isNativeApp } from '@/lib/platform/device'
import {
  callNativePlugin,
  getNativePluginMethods,
  isNativePluginAvailable,
} from '@/lib/platform/nativePlugins'
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'

export { getNativePluginMethods } from '@/lib/platform/nativePlugins'

const PLUGIN = 'AudioSession'
const SPEAKER_KEY = 'halvo-ios-speaker-output'
const NO_SPEAKER_METHOD = /not implemented|unavailable|no such method|doesn't exist/i

/** Where the phone's sound goes, as the phone tells it. */
export interface AudioSessionInfo {
  /** The sound comes out of the receiver, the small speaker at the ear. */
  receiverRouting?: boolean
  speakerOn?: boolean
  outputPort?: string
  category?: string
  [field: string]: unknown
}

export interface AudioSessionOutcome {
  supported: boolean
  applied: boolean
}

export interface SpeakerOutcome extends AudioSessionOutcome {
  /** The phone applies it later, for example after a call. */
  deferred?: boolean
  aborted?: boolean
}

export interface BluetoothMicOutcome extends AudioSessionOutcome {
  verified: boolean
  [field: string]: unknown
}

interface AbortTest {
  shouldAbort?: () => boolean
}

const UNSUPPORTED = { supported: false, applied: false } as const

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/** Whether this is the iOS app with control over its sound. */
export function isAudioSessionAvailable(): boolean {
  return isNativeApp() && getNativePlatform() === 'ios' && isNativePluginAvailable(PLUGIN)
}

export async function getAudioSessionInfo(): Promise<AudioSessionInfo | null> {
  if (!isAudioSessionAvailable()) return null
  return callNativePlugin<AudioSessionInfo | null>(PLUGIN, 'getInfo').catch(() => null)
}

/** Tells the phone that a meeting runs, so that it treats the sound as a call. */
export async function setAudioSessionMeetingActive(active: boolean): Promise<AudioSessionOutcome> {
  if (!isAudioSessionAvailable() || !getNativePluginMethods(PLUGIN).includes('setMeetingActive')) {
    return UNSUPPORTED
  }
  try {
    await callNativePlugin(PLUGIN, 'setMeetingActive', { active })
    return { supported: true, applied: true }
  } catch (error) {
    logger.warn('[AudioSession] setMeetingActive failed', messageOf(error))
    return UNSUPPORTED
  }
}

/** Lets the microphone of a Bluetooth headset be used, or keeps its better sound by leaving it off. */
export async function setAudioSessionBluetoothMic(enabled: boolean): Promise<BluetoothMicOutcome> {
  if (!isAudioSessionAvailable()) return { ...UNSUPPORTED, verified: false }
  try {
    const answer =
      (await callNativePlugin<Record<string, unknown> | null>(PLUGIN, 'setBluetoothMicEnabled', {
        enabled,
      })) ?? {}
    if (answer.nativeVoice === true) return { ...UNSUPPORTED, verified: false }
    const applied = answer.applied === true
    const verified = answer.verified === true
    const { inputs, outputs, preferredInput, sampleRate } = answer
    const route = { inputs, outputs, preferredInput, sampleRate }
    logger.info('[AudioSession] Bluetooth microphone preference', { enabled, applied, verified, ...route })
    return { ...answer, supported: true, applied, verified }
  } catch (error) {
    logger.warn('[AudioSession] setBluetoothMicEnabled failed', messageOf(error))
    return { supported: true, applied: false, verified: false }
  }
}

let isSpeakerUnsupported = false
let requestedSpeaker: boolean | null = null
let lastSpeakerChange: Promise<unknown> = Promise.resolve()

const canSwitchSpeaker = (): boolean => isAudioSessionAvailable() && !isSpeakerUnsupported

async function applySpeakerOutput(enabled: boolean, userInitiated: boolean): Promise<SpeakerOutcome> {
  if (!canSwitchSpeaker()) return UNSUPPORTED
  const previous = requestedSpeaker
  requestedSpeaker = enabled
  try {
    const request = { enabled, userInitiated }
    const answer =
      (await callNativePlugin<Record<string, unknown> | null>(PLUGIN, 'setSpeakerEnabled', request)) ?? {}
    const applied = answer.applied === true
    const deferred = answer.deferred === true
    if (!applied) requestedSpeaker = previous
    const { outputPort, outputs } = answer
    logger.info('[AudioSession] Speaker output preference', {
      enabled,
      applied,
      deferred,
      outputPort,
      outputs,
    })
    return { supported: true, applied, deferred }
  } catch (error) {
    requestedSpeaker = previous
    if (NO_SPEAKER_METHOD.test(messageOf(error))) {
      isSpeakerUnsupported = true
      return UNSUPPORTED
    }
    logger.warn('[AudioSession] setSpeakerEnabled failed', messageOf(error))
    return { supported: true, applied: false }
  }
}

/** Lets speaker changes run one after another: two quick taps must not race in the phone. */
function inTurn<Result>(change: () => Promise<Result>): Promise<Result> {
  const result = lastSpeakerChange.then(change)
  lastSpeakerChange = result.catch(() => {})
  return result
}

/** Sends the sound to the loudspeaker, or to the receiver at the ear. */
export function setAudioSessionSpeaker(
  enabled: boolean,
  { userInitiated = false } = {},
): Promise<SpeakerOutcome> {
  return inTurn(() => applySpeakerOutput(enabled, userInitiated))
}

/** Whether this person last chose the loudspeaker. True if they never chose. */
export const isIosSpeakerOutputPreferred = (): boolean => readStorageItem('localStorage', SPEAKER_KEY) !== '0'

export function setIosSpeakerOutputPreference(isOn: boolean): void {
  if (isOn) removeStorageItem('localStorage', SPEAKER_KEY)
  else writeStorageItem('localStorage', SPEAKER_KEY, '0')
}

/** Sends the sound where this person likes to have it. */
export async function applyStoredSpeakerOutput(): Promise<SpeakerOutcome> {
  if (!isAudioSessionAvailable()) return UNSUPPORTED
  return inTurn(() => applySpeakerOutput(isIosSpeakerOutputPreferred(), false))
}

/** Asks once more for the output that was last asked for. */
export async function reapplySpeakerOutput({ shouldAbort }: AbortTest = {}): Promise<
  SpeakerOutcome | undefined
> {
  if (!isAudioSessionAvailable()) return undefined
  return inTurn(async () => {
    if (shouldAbort?.()) return { supported: true, applied: false, aborted: true }
    return applySpeakerOutput(requestedSpeaker ?? isIosSpeakerOutputPreferred(), false)
  })
}

export type ReceiverRepair =
  | { attempted: false }
  | {
      attempted: true
      applied: boolean
      deferred: boolean
      beforePort: string | null
      afterPort: string | null
      afterReceiver: boolean | null
      category: string | null
    }

/** iOS sometimes moves a meeting's sound to the receiver by itself; this moves it back to the wanted loudspeaker. */
export async function repairIosReceiverRouting({ shouldAbort }: AbortTest = {}): Promise<ReceiverRepair> {
  if (!canSwitchSpeaker()) return { attempted: false }
  const before = await getAudioSessionInfo()
  const isMisrouted = before?.receiverRouting === true && before.speakerOn === true
  if (!isMisrouted || shouldAbort?.()) return { attempted: false }
  const outcome = await reapplySpeakerOutput({ ...(shouldAbort && { shouldAbort }) })
  if (outcome?.aborted) return { attempted: false }
  const after = await getAudioSessionInfo()
  return {
    attempted: true,
    applied: outcome?.applied === true,
    deferred: outcome?.deferred === true,
    beforePort: before.outputPort ?? null,
    afterPort: after?.outputPort ?? null,
    afterReceiver: after ? after.receiverRouting === true : null,
    category: after?.category ?? before.category ?? null,
  }
}
