import { createLive } from '@/lib/live/Live'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'

/** The host lets this person speak although attendees are kept muted, until the next mute. */
export const unmuteGrantOf = studioPart(() => createLive(false))

/** Whether the host keeps this person from unmuting. */
export const isKeptMuted = (studio: Studio): boolean =>
  studio.role.get().isMicrophoneBarred && !unmuteGrantOf(studio).get()
