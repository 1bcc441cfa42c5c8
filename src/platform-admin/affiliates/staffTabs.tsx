import { useTranslation } from '@/lib/language/translate'
import { AdminTitledSection } from '../kit/headers'
import { SystemAlertsPanel } from './alerts/SystemAlertsPanel'
import { RallyPayoutQueue } from './rally/RallyPayoutQueue'
import { AffiliatesTable } from './table/AffiliatesTable'

/** The affiliates table as a tab of the staff console, where no detail opens. */
export const AffiliatesTab = () => (
  <AdminTitledSection title={useTranslation()('Affiliates')}>
    <AffiliatesTable />
  </AdminTitledSection>
)

/** The alerts as a tab of the staff console. */
export const AlertsTab = () => (
  <AdminTitledSection title={useTranslation()('Alerts')}>
    <SystemAlertsPanel />
  </AdminTitledSection>
)

/** The Rally queue as a tab of the staff console. */
export const PayoutsTab = () => (
  <AdminTitledSection title={useTranslation()('Payouts')}>
    <RallyPayoutQueue />
  </AdminTitledSection>
)
