import {
  getRoomIdCandidates,
  isClosedToViewer,
  isFolderBackedRoom,
  isRoomActive,
  type Room,
} from '@/dashboard/rooms/room'
import { isForMeetings, isInteractiveSessionType } from '@/dashboard/rooms/unifiedRooms'
import type { SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { liveRoomsFromSessions } from '@/dashboard/sessions/sessionRooms'
import { text } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import type { ConsoleAccess } from '../access/consoleAccess'

export type LaunchMode = 'meeting' | 'webinar' | 'livestream'

export interface LaunchFacts {
  access: ConsoleAccess
  /** Rooms or scheduled sessions are still on their way. */
  isLoading: boolean
  rooms: readonly Room[]
  liveSessions: readonly SessionRecord[]
  webinarAlerts: readonly { startUrl: string }[]
  upcomingWebinars: readonly { startUrl: string }[]
}

/** What follows a wish to launch. A notice is a sentence still to be translated. */
export type LaunchStep =
  /** Stays where the person is, so that they can try again or choose. */
  | { do: 'stay'; notice: string; kind: 'info' | 'error' }
  /** Leaves the quick launch, for a section when one is named. */
  | { do: 'turnAway'; tab?: string; notice?: string }
  | { do: 'open'; path: string }
  | { do: 'quickRoom' }

const CHECKING_ROOMS: LaunchStep = {
  do: 'stay',
  kind: 'error',
  notice: text('Checking your room access. One moment, then try again.'),
}

/** Start links have the public site's address. This page opens their path itself. */
export function pathInApp(link: string): string {
  const url = parseUrl(link, 'https://console.invalid')
  return url ? url.pathname + url.search + url.hash : link
}

/** Whether the Studio's entry page has a room to choose. It leaves out quick rooms. */
const hasRoomToPick = (rooms: readonly Room[]): boolean =>
  rooms.some((room) => !isFolderBackedRoom(room) && isRoomActive(room))

/** The one meeting that is live, or a new one; null when there are several to choose from. */
function enterAnyMeeting({ liveSessions, rooms }: LaunchFacts): LaunchStep | null {
  const [liveRoom, another] = liveRoomsFromSessions({ liveSessions, rooms })
  if (another) return null
  // New users have no room yet.
  if (!liveRoom && !hasRoomToPick(rooms)) return { do: 'quickRoom' }
  return { do: 'open', path: buildStudioUrl(liveRoom ?? { type: 'meeting' }) }
}

/**
 * Where a colleague who has only some of the rooms starts a meeting. In a room for webinars or events,
 * guests could only watch.
 */
function ownMeetingRoomOf({ access, rooms }: LaunchFacts): string | undefined {
  const { roomId = '', roomIds = [] } = access.currentMember ?? {}
  const roomOf = (id: string) => rooms.find((room) => getRoomIdCandidates(room).includes(id))
  return [roomId, ...roomIds].find((id) => id !== '' && isForMeetings(roomOf(id) ?? {}))
}

const enterMeetingRoom = (roomId: string): LaunchStep => ({
  do: 'open',
  path: buildStudioUrl({ roomId, type: 'meeting' }),
})

function decideMeeting(facts: LaunchFacts): LaunchStep {
  const { clinicTeamMember, clinicRole, hasAllRooms, tabAccessUnresolved } = facts.access
  if (facts.isLoading || tabAccessUnresolved) return CHECKING_ROOMS
  if (clinicTeamMember && clinicRole === 'sales')
    return {
      do: 'turnAway',
      notice: text('Specialists join a call from the "Claim this call" link in the handoff email.'),
    }
  if (clinicTeamMember) return { do: 'turnAway', tab: 'other-rooms' }
  if (!hasAllRooms) {
    const roomId = ownMeetingRoomOf(facts)
    return roomId ? enterMeetingRoom(roomId) : { do: 'quickRoom' }
  }
  const notice = text('You have several live meetings. Choose which room to join from Rooms.')
  return enterAnyMeeting(facts) ?? { do: 'turnAway', tab: 'rooms', notice }
}

function decideWebinar({ access, isLoading, webinarAlerts, upcomingWebinars }: LaunchFacts): LaunchStep {
  if (isLoading || access.tabAccessUnresolved)
    return {
      do: 'stay',
      kind: 'info',
      notice: text('Checking your webinar access. One moment, then try again.'),
    }
  const webinar = [...webinarAlerts, ...upcomingWebinars].find(({ startUrl }) => startUrl)
  if (webinar) return { do: 'open', path: pathInApp(webinar.startUrl) }
  if (access.clinicTeamMember || !access.canAccessTab('schedule'))
    return { do: 'stay', kind: 'info', notice: text('There is no webinar that you could start now.') }
  return { do: 'turnAway', tab: 'schedule', notice: text('No launchable webinar found. Opening Schedule.') }
}

/** What "start a meeting", "host a webinar" and "go live" do for this user now; null for one who may not launch. */
export function decideLaunch(mode: LaunchMode, facts: LaunchFacts): LaunchStep | null {
  if (!facts.access.canLaunch) return null
  if (mode === 'livestream') return { do: 'quickRoom' }
  return mode === 'meeting' ? decideMeeting(facts) : decideWebinar(facts)
}

/** Whether a room can be walked into from the phone's room sheet. */
export const isEnterableRoom = (room: Room): boolean =>
  isInteractiveSessionType(room) && isRoomActive(room) && !isClosedToViewer(room)

/** "Start a quick meeting" of the phone's room sheet, which lists the rooms itself. */
export function decidePhoneMeeting(facts: LaunchFacts): LaunchStep {
  const { clinicTeamMember, hasAllRooms } = facts.access
  if (facts.isLoading) return CHECKING_ROOMS
  if (hasAllRooms && !clinicTeamMember) {
    const notice = text('You have several live meetings. Pick which room to join above.')
    return enterAnyMeeting(facts) ?? { do: 'stay', kind: 'info', notice }
  }
  const roomId = ownMeetingRoomOf(facts) ?? ''
  if (facts.rooms.some((room) => isEnterableRoom(room) && getRoomIdCandidates(room).includes(roomId)))
    return enterMeetingRoom(roomId)
  return {
    do: 'turnAway',
    tab: 'rooms',
    notice: text('No assigned room is available. Browse rooms to pick one to enter.'),
  }
}
