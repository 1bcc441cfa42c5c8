import { logger } from '@/lib/logging/logger'
import { writeStorageItem } from '@/lib/platform/storage'
import type { ForcedLeave } from '@/realtime/room/client/state/RoomState'
import { forgetAdmission } from '../../gate/prejoinMemory'
import { service } from '../../places/service'
import type { Studio } from '../../state/Studio'
import { watch } from '../../state/watch'
import { isEndingForAll } from '../ending/endMeetingForAll'
import { leaveStudio, type LeaveOptions } from '../leaving/leaveStudio'
import { afterEndUrl, refusalExitUrl, studioExitUrl } from './exitAddresses'
import { isOwnScreenReason, routeForcedLeave } from './routeForcedLeave'

const FORCED_LABEL = 'Error handling forced disconnect:'

/**
 * Prepares the Viewer for an attendee who can't take part in the room. It finds them in this tab's
 * storage, and skips its prejoin screen.
 */
function handOverToViewer(studio: Studio, room: string): string {
  const { registrationToken, webinarId, sessionType, name, participantId } = studio.entry.get()
  writeStorageItem('sessionStorage', `halvo-viewer-prejoin-complete:${room}`, registrationToken || 'true')
  writeStorageItem('sessionStorage', `webinar-viewer-session:${room}`, participantId)
  if (name) writeStorageItem('sessionStorage', `halvo-viewer-prejoin-name:${room}`, name)
  const values = { room, r: registrationToken, webinarId, type: sessionType, name }
  return `/Viewer?${new URLSearchParams(Object.entries(values).filter(([, value]) => value))}`
}

/** Stops camera and microphone but stays on the page, where a screen explains why. */
function stopInPlace(studio: Studio, keepSocket: boolean): void {
  const { beginTeardown, leaveChannel } = studio.media.get()
  beginTeardown()
  leaveChannel().catch((error: unknown) => logger.warn('agora leaveChannel failed', error))
  if (!keepSocket) void studio.room.get().leaveMeetingStateSocket()
}

function exitOptions(studio: Studio, exitReason: string, { reason }: ForcedLeave): LeaveOptions {
  return {
    destination:
      exitReason === 'webinar-ended' ? afterEndUrl(studio, exitReason) : studioExitUrl(studio, exitReason),
    revokeWaitingRoomAdmission: exitReason === 'removed' || exitReason === 'banned',
    keepDestination: isOwnScreenReason(reason),
    movedScreens: exitReason === 'opened-elsewhere',
    awaitsEditors: exitReason === 'opened-elsewhere' && studio.role.get().hasStanding,
  }
}

function obey(studio: Studio, details: ForcedLeave): void {
  const { room, webinarId, registrationToken } = studio.entry.get()
  const route = routeForcedLeave(details, {
    canManage: studio.role.get().canManage,
    holdsEntry: !studio.media.get().joined && studio.mediaAccess.get().at === 'refused',
    roomKey: room.key,
    webinarId,
    hasRegistrationToken: registrationToken !== '',
  })
  const leave = (label: string, options?: LeaveOptions) => void leaveStudio(studio, label, options)
  switch (route.to) {
    case 'stay':
      return
    case 'stop':
      return stopInPlace(studio, route.keepSocket)
    case 'waiting-room':
      forgetAdmission([room.key])
      return studio.gate.onWaitingRoomRequired()
    case 'viewer':
      return leave('Error switching overflow attendee to view-only:', {
        destination: handOverToViewer(studio, route.room),
      })
    case 'address':
      return leave('Error leaving after a registration check:', { destination: route.address })
    case 'refusal':
      return leave(
        route.screen === 'seat-in-use'
          ? 'Error leaving after a seat check:'
          : 'Error leaving after an entry refusal:',
        { destination: refusalExitUrl(studio, route.screen) },
      )
    case 'exit':
      return leave(
        route.reason === 'handoff_changed' ? 'Error leaving a closed specialist request:' : FORCED_LABEL,
        exitOptions(studio, route.reason, details),
      )
    case 'sign-in': {
      const { pathname, search, hash } = window.location
      return leave(FORCED_LABEL, { destination: pathname + search + hash, keepDestination: true })
    }
    case 'home':
      return leave(FORCED_LABEL)
  }
}

/** Takes the page out when its part in the session is over: the host ended it, or the room put this person out. */
function followSessionEnd(studio: Studio, signal: AbortSignal): void {
  const { room, session } = studio
  watch(
    room,
    (state) => state.forceDisconnectDetails,
    (details) => details && obey(studio, details),
    signal,
  )
  watch(
    room,
    (state) => state.isMeetingEnded,
    // The end of an earlier meeting doesn't matter to people who are still waiting to be let in.
    (isEnded) => isEnded && session.get().hasBeenInside && session.patch({ isEnded }),
    signal,
  )
  watch(
    session,
    ({ isEnded }) => isEnded,
    (isEnded) => {
      if (!isEnded) return
      const isOwnEnd = isEndingForAll(studio)
      void leaveStudio(studio, 'Error leaving an ended meeting:', {
        endedByHost: !isOwnEnd,
        // Guests may share a device with the next one, who must not find this session there.
        awaitsEditors: studio.role.get().hasStanding,
        destination: isOwnEnd ? studioExitUrl(studio, 'ended') : afterEndUrl(studio),
      })
    },
    signal,
  )
}

export default service(followSessionEnd)
