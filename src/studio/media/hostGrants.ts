import { createLiveRecord } from '@/lib/live/Live'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'

/** What the host lets this person switch on although it is off for all. It lasts until it is switched off again. */
export const hostGrantsOf = studioPart(() => createLiveRecord({ microphone: false, camera: false }))

export const isKeptMuted = (studio: Studio): boolean =>
  studio.role.get().isMicrophoneBarred && !hostGrantsOf(studio).get().microphone

export const isCameraKeptOff = (studio: Studio): boolean =>
  studio.role.get().isCameraBarred && !hostGrantsOf(studio).get().camera
