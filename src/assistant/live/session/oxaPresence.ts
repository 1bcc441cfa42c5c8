import { createContext, use } from 'react'
import { useLive } from '@/lib/live/useLive'
import { DISCONNECTED } from '@/realtime/room/client/MeetingStateValue'
import type { OxaLiveState } from './oxaLiveReducer'
import { OxaSession } from './OxaSession'

/**
 * Gives the page's session to the assistant's screens. The default is a session without a room, in
 * which she is off.
 */
export const OxaLiveProvider = createContext(new OxaSession({ room: DISCONNECTED }))

/** Reads the assistant's state. Code that runs before her own screens are loaded uses it, too. */
export function useOxaState<Selected>(select: (state: OxaLiveState) => Selected): Selected {
  return useLive(use(OxaLiveProvider).store, select)
}

type OxaStanding = Pick<OxaLiveState, 'enabled' | 'known' | 'available' | 'canCommand'> & {
  active: boolean
  isManager: boolean
}

/** Whether this person may bring her into the room now. */
const canInviteOxa = ({ enabled, isManager, known, available, active }: OxaStanding): boolean =>
  enabled && isManager && known && available && !active

/** Whether this person has any use for her tab. */
export const canCommandOxa = (standing: OxaStanding): boolean =>
  standing.enabled && standing.canCommand && (standing.active || canInviteOxa(standing))
