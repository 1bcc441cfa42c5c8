import { Skeleton } from '@/components/ui/Skeleton'
import { SessionScheduler } from '@/dashboard/schedule/SessionScheduler'
import { useWorkspace } from '../access/WorkspaceProvider'
import { useAllRooms } from '../data/rooms'
import { useConsoleAddress } from '../navigation/useConsoleAddress'

/** The schedule; under the tab "new-session" it begins with the choice of what to schedule. */
export default function SessionsSection() {
  const { access } = useWorkspace()
  const { rooms, isLoading } = useAllRooms()
  const { query, setConsoleTab } = useConsoleAddress()
  const isCreating = query.get('tab') === 'new-session'
  if (isLoading) return <Skeleton className="h-96 rounded-xl" />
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
