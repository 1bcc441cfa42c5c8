/*
 * Draws the administration page for digital rewards: a way back, a header and one tab for each
 * entry of TABS. The default export decides who sees more than the way back and whether they may
 * write. That answer travels down as readOnly, and the tabs use it to leave out their buttons for
 * changes.
 */
import { Gift } from 'lucide-react'
import { BackBar } from '@/components/chrome/BackBar'
import { Alert } from '@/components/ui/Alert'
import { PageHeader } from '@/components/ui/PageHeader'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { text, useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { isViewerAdmin } from '@/lib/staffRoles'
import { RewardsSettingsTab } from './RewardsSettingsTab'
import { RewardsUserManagementTab } from './RewardsUserManagementTab'
import { TransactionLogsTab } from './TransactionLogsTab'
import { WithdrawalRequestsTab } from './WithdrawalRequestsTab'

/**
 * One entry feeds both the trigger and its panel, joined by id. The ids must be unique, and
 * 'settings' has to stay among them because the Tabs below name it as the default.
 */
const TABS = [
  { id: 'settings', label: text('Digital Rewards Settings'), Tab: RewardsSettingsTab },
  { id: 'withdrawals', label: text('Withdrawal Requests'), Tab: WithdrawalRequestsTab },
  { id: 'transactions', label: text('Transaction Logs'), Tab: TransactionLogsTab },
  { id: 'users', label: text('User Management'), Tab: RewardsUserManagementTab },
]

/**
 * Every tab is handed readOnly in the same way. The transaction log declares no such prop and
 * ignores it, since it has nothing to change.
 */
function RewardsAdministration({ readOnly }: { readOnly: boolean }) {
  const t = useTranslation()
  return (
    <main className="mx-auto flex w-full max-w-300 flex-col gap-4 px-4 py-8 sm:px-8">
      <PageHeader
        icon={Gift}
        title={t('Rewards Administration')}
        subtitle={t('Manage digital rewards economics, withdrawals, and user rewards')}
      />
      {readOnly && (
        <Alert severity="info">
          {t(
            'Read-only: only super admins and admins can sync the price, process withdrawals, or adjust rewards.',
          )}
        </Alert>
      )}
      <Tabs defaultValue="settings">
        <TabsList className="max-md:grid max-md:grid-cols-2">
          {TABS.map(({ id, label }) => (
            <TabsTrigger
              key={id}
              value={id}
              className="max-sm:h-auto max-sm:min-h-7 max-sm:px-1 max-sm:py-1 max-sm:text-xs max-sm:whitespace-normal"
            >
              {t(label)}
            </TabsTrigger>
          ))}
        </TabsList>
        {TABS.map(({ id, Tab }) => (
          <TabsContent key={id} value={id}>
            <Tab readOnly={readOnly} />
          </TabsContent>
        ))}
      </Tabs>
    </main>
  )
}

/** Where staff run digital rewards. Anybody else sees only the way back. */
export default function RewardsAdmin() {
  const t = useTranslation()
  // Without a user, or with one who is not an admin, RewardsAdministration is never mounted, so
  // the queries inside its tabs don't start either. A viewer admin passes this test and gets the
  // read-only page.
  const { user } = useAuth()
  return (
    <div className="min-h-dvh overflow-x-clip bg-background">
      <BackBar label={t('Back to Admin')} />
      {Boolean(user?.isAdmin) && <RewardsAdministration readOnly={isViewerAdmin(user)} />}
    </div>
  )
}
