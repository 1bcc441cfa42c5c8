/*
 * Turns the workspace, its records and the console address into the props of the dashboard's home
 * page. Rights reach the page in two forms: as a callback that is left undefined, as with
 * onLaunch, or as a function that the page can ask about a tab or a session's room.
 */
import { DashboardHome } from '@/dashboard/home/DashboardHome'
import { useWorkspace } from '../access/WorkspaceProvider'
import { useBrandKitRecords } from '../data/library'
import { useAllRooms, useRooms } from '../data/rooms'
import { useCanAccessSessionRoom } from '../data/sessions'
import { openOverlay } from '../frame/frameState'
import { locationOfTab } from '../navigation/consoleAddress'
import { useConsoleAddress } from '../navigation/useConsoleAddress'

/** The home page, for the signed-in user. */
export default function HomeSection() {
  const { user, account, access } = useWorkspace()
  // This list is handed on only once useRooms has data of its own. Until then the page gets
  // undefined, which it can tell from an empty list.
  const { rooms } = useAllRooms()
  // Undefined while there are no brand kit records to look at, and false only when there are some
  // and none is the global default.
  const hasDefaultKit = useBrandKitRecords().data?.some(({ isGlobalDefault }) => isGlobalDefault === true)
  return (
    <DashboardHome
      currentUser={user}
      account={account}
      rooms={useRooms().data && rooms}
      hasDefaultKit={hasDefaultKit}
      onNavigate={useConsoleAddress().setConsoleTab}
      onLaunch={access.canLaunch ? () => openOverlay('launch') : undefined}
      canAccessSessionRoom={useCanAccessSessionRoom()}
      canAccessTab={(tab) => {
        // The general check below sees just the section that a tab maps to, so rules for a single
        // tab have to come before it.
        if (tab === 'team-users') return access.isOwner
        if (tab === 'schedule' && access.clinicTeamMember) return false
        return access.canAccessTab(locationOfTab(tab).section)
      }}
      showPersonalRoomLink={!access.tabAccessUnresolved && !access.clinicTeamMember}
    />
  )
}
