import { DashboardHome } from '@/dashboard/home/DashboardHome'
import { useWorkspace } from '../access/WorkspaceProvider'
import { useAllRooms, useRooms } from '../data/rooms'
import { useCanAccessSessionRoom } from '../data/sessions'
import { openOverlay } from '../frame/frameState'
import { placeOfTab } from '../navigation/consoleAddress'
import { useConsoleAddress } from '../navigation/useConsoleAddress'

/** The home page, for the signed-in user. */
export default function HomeSection() {
  const { user, account, access } = useWorkspace()
  const { rooms } = useAllRooms()
  return (
    <DashboardHome
      currentUser={user}
      account={account}
      rooms={useRooms().data && rooms}
      onNavigate={useConsoleAddress().setConsoleTab}
      onLaunch={access.canLaunch ? () => openOverlay('launch') : undefined}
      canAccessSessionRoom={useCanAccessSessionRoom()}
      canAccessTab={(tab) =>
        tab === 'team-users'
          ? access.isOwner
          : access.canAccessTab(placeOfTab(tab).section) && !(tab === 'schedule' && access.clinicTeamMember)
      }
      showPersonalRoomLink={!access.tabAccessUnresolved && !access.clinicTeamMember}
    />
  )
}
