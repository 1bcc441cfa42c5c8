import { text, translate, type Translate } from '@/lib/language/translate'
import { isMobileRuntime } from '@/lib/platform/device'
import { isConcreteDevice, type DeviceEntry } from './deviceEntries'

const LABEL_KINDS = [
  ['carplay', /carplay|car audio|car stereo/],
  ['airpods', /airpods/],
  [
    'bluetooth',
    /bluetooth|\bbts?\b|buds|beats|\b(?:bose|jbl|shokz|soundcore|skullcandy|w[hf]-\w+|hands-free)\b/,
  ],
  ['headphones', /headphone|headset|earphone/],
  ['speaker', /speaker/],
  ['built-in', /built-in|phone/],
] as const

export type AudioLabelKind = (typeof LABEL_KINDS)[number][0] | 'other' | 'unknown'

/** What sort of device a label names; browsers tell nothing else about it. */
export function classifyAudioDeviceLabel(label: string | null | undefined): AudioLabelKind {
  const name = label?.trim().toLowerCase()
  if (!name) return 'unknown'
  return LABEL_KINDS.find(([, pattern]) => pattern.test(name))?.[0] ?? 'other'
}

/** A phone nearby that lends its microphone to a computer. On the phone itself, that name is its own microphone. */
export function isContinuityMicLabel(label: string | null | undefined): boolean {
  if (/continuity/i.test(label ?? '')) return true
  return /iphone|ipad/i.test(label ?? '') && !isMobileRuntime()
}

export const isEarpieceMicLabel = (label: string | null | undefined): boolean => /earpiece/i.test(label ?? '')

const isSpeakerphoneMicLabel = (label: string | null | undefined): boolean =>
  /speaker ?phone/i.test(label ?? '')

type Entry = DeviceEntry | null | undefined

export const isEarpieceDevice = (entry: Entry): boolean => isEarpieceMicLabel(entry?.label)

export const isSpeakerphoneDevice = (entry: Entry): boolean => isSpeakerphoneMicLabel(entry?.label)

export const isBluetoothDevice = (entry: Entry): boolean =>
  ['carplay', 'airpods', 'bluetooth'].includes(classifyAudioDeviceLabel(entry?.label))

/** Bluetooth or wired. Android calls the phone's own receiver "Headset earpiece", which is none. */
export const isHeadsetDevice = (entry: Entry): boolean =>
  !isEarpieceDevice(entry) &&
  (isBluetoothDevice(entry) || classifyAudioDeviceLabel(entry?.label) === 'headphones')

export type AudioRouteKind = 'auto' | 'bluetooth' | 'wired' | 'speaker' | 'earpiece'

/** The way that sound takes through a device; "auto" when its label does not tell. */
export function audioRouteKindOf(entry: Entry): AudioRouteKind {
  if (isEarpieceDevice(entry)) return 'earpiece'
  if (isBluetoothDevice(entry)) return 'bluetooth'
  if (isHeadsetDevice(entry)) return 'wired'
  return classifyAudioDeviceLabel(entry?.label) === 'speaker' ? 'speaker' : 'auto'
}

const UNNAMED = {
  Microphone: { default: text('Default Microphone'), numbered: text('Microphone {id}'), idLength: 8 },
  Headset: { default: text('Default Headset'), numbered: text('Headset {id}'), idLength: 8 },
  Camera: { default: text('Default camera'), numbered: text('Camera {id}'), idLength: 5 },
  Speaker: { default: text('Default speaker'), numbered: text('Speaker {id}'), idLength: 5 },
}

export type DeviceNoun = keyof typeof UNNAMED

/** What to call a device: its label, or a name of our own while the browser hides it. */
export function deviceDisplayName(entry: DeviceEntry, noun: DeviceNoun, t: Translate = translate): string {
  if (entry.label.trim()) return entry.label.trim()
  const names = UNNAMED[noun]
  return isConcreteDevice(entry)
    ? t(names.numbered, { id: entry.deviceId.slice(0, names.idLength) })
    : t(names.default)
}
