/*
 * Supplies the session scheduler with the rooms and with what the user's access allows, and shows
 * a placeholder while the rooms load.
 */
import { Skeleton } from '@/components/ui/Skeleton'
import { SessionScheduler } from '@/dashboard/schedule/SessionScheduler'
import { useWorkspace } from '../access/WorkspaceProvider'
import { useAllRooms } from '../data/rooms'
import { useConsoleAddress } from '../navigation/useConsoleAddress'

/** The schedule; with `isCreating` it begins with the choice of what to schedule. */
export default function SchedulePanel({ isCreating }: { isCreating: boolean }) {
  const { access } = useWorkspace()
  const { rooms, isLoading } = useAllRooms()
  const { setConsoleTab } = useConsoleAddress()
  if (isLoading) return <Skeleton className="h-96 rounded-xl" />
  // Only the creating view gets onCreated, which moves the address to the schedule once something
  // has been created.
  return (
    <SessionScheduler
      rooms={rooms}
      view={isCreating ? 'create' : 'upcoming'}
      canAccessSessionRoom={access.canAccessRoom}
      canCreatePersonalWebinar={access.hasAllRooms}
      onCreated={isCreating ? () => setConsoleTab('schedule') : undefined}
    />
  )
}
