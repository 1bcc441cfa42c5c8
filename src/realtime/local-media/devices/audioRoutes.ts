/*
 * Works out from device lists, selections and the person's stated wish which way the sound goes,
 * and whether Bluetooth should be preferred. Both questions start from the same reading of the
 * facts and answer null while no device has a label. Storing a selection asks both and hands the
 * answers to the remembered preference. Apart from that, the last part reduces a list of
 * microphones to the two choices that a phone shows, phone or headset.
 */
import { choiceOf } from '@protocol/fields'
import { text } from '@/lib/language/translate'
import {
  audioInputsOf,
  findDevice,
  isAmong,
  isConcreteDevice,
  isPlaceholderId,
  isPseudoDeviceId,
  micSourceDeviceId,
  resolvePseudoDevice,
  type DeviceEntry,
  type DeviceList,
} from './deviceEntries'
import {
  audioRouteKindOf,
  deviceDisplayName,
  isBluetoothDevice,
  isEarpieceDevice,
  isHeadsetDevice,
  isSpeakerphoneDevice,
  type AudioRouteKind,
} from './deviceLabels'
import { isManualNonBluetooth, readRouteIntent, setBluetoothRoutePreference } from './memory/routePreference'

export interface RouteFacts {
  selectedInputId?: string
  audioInputs?: DeviceList
  selectedOutputId?: string
  audioOutputs?: DeviceList
  /** The person chose, by hand, a route that is not Bluetooth. */
  manualNonBluetooth?: boolean
  explicitRouteIntent?: string
}

/** Null while no device has a label: nothing can be told then. */
function readRoute({ audioInputs = [], audioOutputs = [], ...facts }: RouteFacts) {
  const devices = [...audioInputs, ...audioOutputs]
  if (!devices.some(({ label }) => label)) return null
  const input = findDevice(audioInputs, facts.selectedInputId)
  const output = findDevice(audioOutputs, facts.selectedOutputId)
  // An intent given by the caller wins over the stored one; an empty or blank one counts as not
  // given.
  const wish = facts.explicitRouteIntent?.trim().toLowerCase() || readRouteIntent()
  const intent = choiceOf(wish, ['bluetooth', 'wired', 'speaker', 'earpiece'], null)
  const [inputKind, outputKind] = [audioRouteKindOf(input), audioRouteKindOf(output)]
  // One side is enough: a Bluetooth microphone meets the Bluetooth intent even when the output
  // cannot be told.
  const isIntentMet = intent === inputKind || intent === outputKind
  return { devices, input, output, inputKind, outputKind, intent, isIntentMet }
}

/** The way that the sound takes now. */
export function resolveActiveAudioRoute(facts: RouteFacts): AudioRouteKind | null {
  const route = readRoute(facts)
  if (!route) return null
  const { inputKind, outputKind, isIntentMet } = route
  // A choice made by hand against Bluetooth cancels a Bluetooth intent, but leaves the other
  // intents standing.
  const intent = facts.manualNonBluetooth && route.intent === 'bluetooth' ? null : route.intent
  if (intent && isIntentMet) return intent
  // A speaker or earpiece output outranks the input: with a Bluetooth microphone and the speaker
  // as output, the answer is the speaker.
  if (outputKind === 'speaker' || outputKind === 'earpiece') return outputKind
  // A wired output outranks the input only after a choice by hand. With a Bluetooth microphone and
  // a wired output, the answer is then wired, and otherwise Bluetooth.
  if (outputKind === 'wired' && facts.manualNonBluetooth) return outputKind
  if (inputKind !== 'auto') return inputKind
  if (outputKind !== 'auto') return outputKind
  // Neither side can be told here. After a choice by hand the unmet intent is the best guess, then
  // the speaker.
  return facts.manualNonBluetooth ? (intent ?? 'speaker') : 'auto'
}

/** Whether the phone should move the sound to a Bluetooth device as soon as there is one. */
export function shouldPreferBluetoothRoute(facts: RouteFacts): boolean | null {
  const route = readRoute(facts)
  if (!route) return null
  const { devices, input, output, intent, isIntentMet } = route
  if (intent === 'bluetooth' && !facts.manualNonBluetooth) return true
  // Another route was wished for and is in use, so a Bluetooth device must not take the sound
  // away.
  if (intent !== 'bluetooth' && isIntentMet) return false
  const selected = [input, output].filter((entry) => entry !== undefined)
  const isOtherSelected = selected.some((entry) => isConcreteDevice(entry) && !isBluetoothDevice(entry))
  // After a choice by hand, an empty selection also counts against Bluetooth.
  if (facts.manualNonBluetooth && (isOtherSelected || selected.length === 0)) return false
  if (selected.some(isEarpieceDevice) || isSpeakerphoneDevice(output)) return false
  // With no Bluetooth device listed the answer is yes, ready for one to appear. With one listed,
  // it is no only if a different concrete device is selected and no Bluetooth one is; a selection
  // of mere aliases does not stand in the way.
  return !devices.some(isBluetoothDevice) || selected.some(isBluetoothDevice) || !isOtherSelected
}

/** Stores the route of a selection. Following a headset ends an earlier choice by hand. */
export function storeAudioRoute(selection: RouteFacts, { isFollowing }: { isFollowing: boolean }): void {
  // While following, the stored choice by hand is not even read, so it cannot influence the two
  // answers below.
  const facts = { ...selection, manualNonBluetooth: !isFollowing && isManualNonBluetooth() }
  const preferBluetooth = shouldPreferBluetoothRoute(facts)
  // Without labels the answers would be guesses, so the stored preference stays as it is.
  if (preferBluetooth === null) return
  const routeIntent = resolveActiveAudioRoute(facts)
  void setBluetoothRoutePreference(preferBluetooth, { routeIntent, resetManualOverride: isFollowing })
}

export const AUDIO_ROUTE_LABELS = { phone: text('Phone audio'), headset: text('Connected headset') }

export type AudioRouteKey = keyof typeof AUDIO_ROUTE_LABELS

interface AudioRouteOption {
  key: AudioRouteKey
  label: string
  deviceId: string
  deviceName: string
  available: boolean
}

export interface AudioRouteModel {
  selectedKey: AudioRouteKey | ''
  /**
   * The order is fixed, as readers take the two options apart by position.
   */
  options: [phone: AudioRouteOption, headset: AudioRouteOption]
}

/**
 * Without an entry the option keeps its label but has an empty id and is not available.
 */
const buildMicRouteOption = (key: AudioRouteKey, entry: DeviceEntry | undefined): AudioRouteOption => ({
  key,
  label: AUDIO_ROUTE_LABELS[key],
  deviceId: entry?.deviceId ?? '',
  deviceName: entry ? deviceDisplayName(entry, 'Microphone') : '',
  available: !!entry?.deviceId,
})

/**
 * Tries, in this order, the speakerphone, the built-in microphone in use, the first built-in one,
 * and an alias that stands for the phone. The earpiece comes last, although it is a device of the
 * phone too.
 */
function pickPhoneAudio(inputs: DeviceList, actualId: string): DeviceEntry | undefined {
  const concrete = inputs.filter(isConcreteDevice)
  const builtIn = concrete.filter((entry) => !isHeadsetDevice(entry) && !isEarpieceDevice(entry))
  // An alias that leads to a real device is judged by that device. One that leads nowhere passes
  // for the phone only if no headset is listed, since it might mean the headset.
  const standsForPhone = (alias: DeviceEntry) => {
    const real = resolvePseudoDevice(alias.deviceId, inputs)
    return real ? !isHeadsetDevice(real) : !concrete.some(isHeadsetDevice)
  }
  return (
    concrete.find(isSpeakerphoneDevice) ??
    findDevice(builtIn, actualId) ??
    builtIn[0] ??
    inputs.find((entry) => isPseudoDeviceId(entry.deviceId) && standsForPhone(entry)) ??
    concrete.find(isEarpieceDevice)
  )
}

/** The two choices that a phone shows in place of a list of microphones. */
export function buildAudioRouteOptions(
  devices: DeviceList,
  selectedId = '',
  { connectedThisSession }: { connectedThisSession?: ReadonlySet<string> | undefined } = {},
): AudioRouteModel {
  const inputs = audioInputsOf(devices)
  const headsets = inputs.filter((entry) => isConcreteDevice(entry) && isHeadsetDevice(entry))
  const isAlias = isPseudoDeviceId(selectedId)
  // Aliases and placeholders name no device themselves and must be resolved first; other ids are
  // looked up directly.
  const actual =
    isAlias || isPlaceholderId(selectedId)
      ? resolvePseudoDevice(selectedId, inputs)
      : findDevice(inputs, selectedId)
  const actualId = micSourceDeviceId(actual)
  // The headset in use comes first, then one connected during this session, then a Bluetooth one,
  // then the first in the list.
  const headset =
    findDevice(headsets, actualId) ??
    headsets.find((entry) => isAmong(entry, connectedThisSession)) ??
    headsets.find(isBluetoothDevice) ??
    headsets[0]
  let selectedKey: AudioRouteModel['selectedKey'] = ''
  // An alias that cannot be resolved counts as the phone if there is no headset. With a headset
  // listed it could be either, so nothing is shown as selected.
  if (isHeadsetDevice(actual)) selectedKey = 'headset'
  else if (actual || (isAlias && headsets.length === 0)) selectedKey = 'phone'
  return {
    selectedKey,
    options: [
      buildMicRouteOption('phone', pickPhoneAudio(inputs, actualId)),
      buildMicRouteOption('headset', headset),
    ],
  }
}
