import { createLive } from '@/lib/live/Live'

const DUCKED_SHARE = 0.5

/** On while a sound plays on stage that asks for the microphones to be lowered. */
export const isMicrophoneDucked = createLive(false)

/** The volume at which the microphone is sent, for the one that its owner has chosen. */
export const microphoneVolumeFor = (inputVolume: number): number =>
  isMicrophoneDucked.get() ? Math.round(inputVolume * DUCKED_SHARE) : inputVolume
