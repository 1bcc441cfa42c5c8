import { createLive, type Live } from '@/lib/live/Live'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { findDevice, isConcreteId, type DeviceList } from '../deviceEntries'

/** Stands for whichever speaker the system plays on. */
export const SYSTEM_DEFAULT_OUTPUT = 'system-default'

const STORAGE_KEY = 'halvo-speaker'

/** Whether this browser lets a page say where its sound goes. */
export const canChooseSpeaker = (): boolean =>
  typeof HTMLMediaElement !== 'undefined' && 'setSinkId' in HTMLMediaElement.prototype

let preferred = (canChooseSpeaker() && readStorageItem('localStorage', STORAGE_KEY)) || SYSTEM_DEFAULT_OUTPUT
const speaker = createLive(preferred)

/** The speaker to play on: the one chosen on this device or, while that is unplugged, the system's. */
export const chosenSpeaker: Live<string> = speaker

/** What `setSinkId` takes for a speaker; the empty text is the system's default. */
export const sinkIdOf = (id: string): string => (id !== SYSTEM_DEFAULT_OUTPUT && isConcreteId(id) ? id : '')

export function chooseSpeaker(id: string): void {
  preferred = sinkIdOf(id) || SYSTEM_DEFAULT_OUTPUT
  writeStorageItem('localStorage', STORAGE_KEY, preferred)
  speaker.set(preferred)
}

/** Leaves a speaker that is gone and returns to it when it is back. */
export function followPresentSpeakers(speakers: DeviceList): void {
  speaker.set(findDevice(speakers, preferred) ? preferred : SYSTEM_DEFAULT_OUTPUT)
}
