import { getNativePlatform, isIosDevice, isMobileRuntime, isNativeApp } from '@/lib/platform/device'
import { isPhoneDevice } from '@/lib/platform/phoneLayout'
import {
  audioInputsOf,
  findDevice,
  isAmong,
  isConcreteDevice,
  isPseudoDeviceId,
  matchesDevice,
  systemDefaultMicrophone,
  type DeviceEntry,
  type DeviceList,
} from './deviceEntries'
import { isContinuityMicLabel, isEarpieceDevice, isHeadsetDevice, isSpeakerphoneDevice } from './deviceLabels'
import { pinnedMicrophone } from './memory/deviceMemory'

export const isAndroidApp = (): boolean => isNativeApp() && getNativePlatform() === 'android'

/** In the iOS app the system routes the sound, and a page that picks microphones works against it. */
export const platformPicksMicrophone = (): boolean => isNativeApp() && getNativePlatform() === 'ios'

/** A browser on iOS can choose a microphone and no output, so it is not offered "phone or headset". */
export const offersMicrophonesOnly = (): boolean => isIosDevice() && !isNativeApp()

/** Whether this device is offered "phone or headset" in place of lists. */
export const choosesAudioRoute = (): boolean => isPhoneDevice() && isMobileRuntime()

const isLent = ({ label }: DeviceEntry) => isContinuityMicLabel(label)
const isUnsuitable = (entry: DeviceEntry) => isLent(entry) || isEarpieceDevice(entry)

/** The microphone to use when the system decides; never the earpiece or a nearby phone's. */
export function pickPhoneMicrophoneId(devices: DeviceList, preferredId = ''): string | null {
  const inputs = audioInputsOf(devices)
  const candidates = inputs.filter((entry) => isConcreteDevice(entry) && !isUnsuitable(entry))
  const fallback = (findDevice(candidates, preferredId) ?? candidates[0])?.deviceId ?? null
  const systemDefault = findDevice(inputs, 'default')
  if (!systemDefault || isUnsuitable(systemDefault)) return fallback
  return systemDefaultMicrophone(inputs)?.deviceId ?? 'default'
}

/** A replacement for a lent microphone or, with the option, for the earpiece. */
export function pickNonEarpieceMicrophone(
  devices: DeviceList,
  { preferSpeakerphoneOverEarpiece = false } = {},
): DeviceEntry | null {
  const candidates = audioInputsOf(devices).filter(
    (entry) => !isPseudoDeviceId(entry.deviceId) && !isLent(entry),
  )
  const better =
    preferSpeakerphoneOverEarpiece && candidates.some(isEarpieceDevice)
      ? (candidates.find(isSpeakerphoneDevice) ?? candidates.find((entry) => !isEarpieceDevice(entry)))
      : undefined
  return better ?? candidates[0] ?? null
}

/** The microphone for somebody who never chose one: a headset first, a lent one last. */
export function pickAutomaticMicrophone(devices: DeviceList): DeviceEntry | null {
  const inputs = audioInputsOf(devices)
  const real = inputs.filter(({ deviceId }) => !isPseudoDeviceId(deviceId))
  const ofAndroid = isAndroidApp()
    ? pickNonEarpieceMicrophone(real, { preferSpeakerphoneOverEarpiece: true })
    : null
  return (
    real.find(isHeadsetDevice) ??
    ofAndroid ??
    systemDefaultMicrophone(inputs) ??
    real.find((entry) => !isLent(entry)) ??
    real[0] ??
    inputs[0] ??
    null
  )
}

export interface MicrophoneChoiceFacts {
  preferredId?: string | null | undefined
  devices: DeviceList
  /** The microphones seen at earlier choices; without them every headset counts as new. */
  knownInputIds?: readonly string[] | null
  connectedThisSession?: ReadonlySet<string> | null
  preferSpeakerphoneOverEarpiece?: boolean
}

function leaveEarpiece(inputs: DeviceList, { preferredId, knownInputIds }: MicrophoneChoiceFacts): string {
  const speakerphone = inputs.find(isSpeakerphoneDevice)
  if (!speakerphone || !inputs.some(isEarpieceDevice)) return ''
  const preferred = findDevice(inputs, preferredId)
  const isSpeakerphoneNew = !!knownInputIds?.length && !isAmong(speakerphone, knownInputIds)
  if (!preferred) return speakerphone.deviceId
  return isEarpieceDevice(preferred) && isSpeakerphoneNew ? speakerphone.deviceId : ''
}

/** The microphone to move to unasked, such as a headset that was just connected; empty to stay. */
export function resolveMicrophoneSelection(facts: MicrophoneChoiceFacts): string {
  const { preferredId, devices, preferSpeakerphoneOverEarpiece = isAndroidApp() } = facts
  if (pinnedMicrophone(devices) || platformPicksMicrophone()) return ''
  const inputs = audioInputsOf(devices).filter(isConcreteDevice)
  const headsets = inputs.filter(isHeadsetDevice)
  if (headsets.length === 0) return preferSpeakerphoneOverEarpiece ? leaveEarpiece(inputs, facts) : ''
  const justConnected = headsets.find((entry) => isAmong(entry, facts.connectedThisSession))
  if (justConnected) return matchesDevice(justConnected, preferredId) ? '' : justConnected.deviceId
  if (findDevice(headsets, preferredId)) return ''
  return headsets.find((entry) => !isAmong(entry, facts.knownInputIds))?.deviceId ?? ''
}
