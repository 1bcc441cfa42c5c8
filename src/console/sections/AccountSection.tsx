/*
 * Connects the workspace's account to its settings form, deriving from the user's role what may be
 * edited or seen.
 */
import { useAuth } from '@/lib/session/AuthProvider'
import { useWorkspace } from '../access/WorkspaceProvider'
import { saveAccount } from '../data/account'
import { AccountSettingsSection } from '../settings/account/AccountSettingsSection'
import { SettingsLoading } from '../settings/SettingsLoading'

export default function AccountSection() {
  const { account, access, client } = useWorkspace()
  const { reloadUser } = useAuth()
  // Waits for the access rights too, so the form does not start with permissions that are still
  // unsettled.
  if (!account || access.tabAccessUnresolved) return <SettingsLoading />
  return (
    <AccountSettingsSection
      account={account}
      canEdit={access.isOwner}
      canViewHandoffEmail={access.isOwner || access.currentRole === 'admin'}
      // Reloads the user, from whom session forms take the workspace's time zone.
      onSave={(changes) => saveAccount(client, changes).finally(reloadUser)}
    />
  )
}
