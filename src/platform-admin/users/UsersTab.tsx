/*
 * Switches between the list of users and the page of one user, by whether the address holds a user
 * id.
 */
import { text } from '@/lib/language/translate'
import { useStaffAddress } from '../frame/staffAddress'
import type { StaffTabProps } from '../frame/tabs'
import { PlatformUserDetail } from './detail/PlatformUserDetail'
import { PlatformUsersList } from './PlatformUsersList'

/** The list of users, or the one whom the address names. */
export default function UsersTab({ role, canWrite, canViewAccounts, onSelectUser }: StaffTabProps) {
  const { userId, backTab, goBack } = useStaffAddress()
  if (!userId) return <PlatformUsersList canWrite={canWrite} onSelectUser={onSelectUser} />
  // The `key` makes React build the page anew for another user, so half-typed notes, tags or a
  // deletion check never carry over.
  return (
    <PlatformUserDetail
      key={userId}
      userId={userId}
      role={role}
      canWrite={canWrite}
      canViewAccounts={canViewAccounts}
      backLabel={backTab === 'partners' ? text('Partners') : text('Users')}
      onBack={goBack}
    />
  )
}
