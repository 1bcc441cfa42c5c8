import { Hourglass, Lock } from 'lucide-react'
import { useState } from 'react'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { text } from '@/lib/language/text'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { NO_ROLE } from '../access/sectionAccess'
import { useWorkspace } from '../access/WorkspaceProvider'
import type { ConsoleLocation } from '../navigation/consoleAddress'
import { activeNavItem } from '../navigation/navModel'
import { CONSOLE_SECTIONS } from '../navigation/sections'
import { useConsoleAddress } from '../navigation/useConsoleAddress'
import { findScreen, type Screen } from './screens'

/** The `tab` values whose screens everybody gets, so that they need not wait for the access check. */
const ACCESS_PENDING_SECTIONS = ['', 'dashboard', 'account', 'settings', 'support']

/** For the platform's staff only, so asking the workspace's owner for access is no help. */
const FOR_STAFF = ['system', 'referrals-management']

/** Sub-tabs in which most of a clinic's team don't see what belongs to patients' visits. */
const LISTS_OF_VISITS = ['sessions', 'recordings', 'clips', 'orders', 'leads', 'signed-contracts']

const IN_THE_MIDDLE = 'mt-[12dvh]'

function NotAvailableYet({ location }: { location: ConsoleLocation }) {
  const t = useRoomTranslation()
  const { title, subtabs } = CONSOLE_SECTIONS[location.section]
  return (
    <EmptyState
      className={IN_THE_MIDDLE}
      icon={activeNavItem(location)?.icon ?? Hourglass}
      title={t(subtabs?.find(({ id }) => id === location.subtab)?.label ?? title)}
      message={t('This section is not available yet.')}
    />
  )
}

function ShownScreen({ screen }: { screen: Screen }) {
  // Chosen once: a script that finishes loading must not replace the screen that is already shown.
  const [Shown] = useState(screen.get)
  return (
    <LoadBoundary pending={<LoaderScene variant="page" />}>
      <Shown />
    </LoadBoundary>
  )
}

/** The screen that the address names, or why it cannot be shown. */
export function SectionScreen() {
  const t = useRoomTranslation()
  const location = useConsoleAddress()
  const { access, retryAccess } = useWorkspace()
  const { screen } = findScreen(location)

  if (retryAccess) {
    return (
      <NoticePanel
        className={IN_THE_MIDDLE}
        title={t("Couldn't verify your workspace access")}
        message={t("We couldn't confirm your access. Please retry.")}
      >
        <Button onClick={retryAccess}>{t('Try again')}</Button>
      </NoticePanel>
    )
  }
  if (access.tabAccessUnresolved && !ACCESS_PENDING_SECTIONS.includes(location.tabValue))
    return <LoaderScene variant="page" label={t('Checking access…')} />
  if (!access.canAccessTab(location.section)) {
    const otherRefusal = access.currentRole
      ? text(
          "Your workspace role can't open this section. Ask your workspace owner for what you need from it.",
        )
      : NO_ROLE
    const refusal = FOR_STAFF.includes(location.section)
      ? text('Your account does not have platform admin access.')
      : otherRefusal
    return (
      <EmptyState
        className={IN_THE_MIDDLE}
        icon={Lock}
        title={t(CONSOLE_SECTIONS[location.section].title)}
        message={t(refusal)}
      />
    )
  }
  if (!screen) return <NotAvailableYet location={location} />
  return (
    <>
      {access.isKeptFromVisits && LISTS_OF_VISITS.includes(location.subtab ?? '') && (
        <Alert severity="info" role="note" className="mb-5">
          {t('Patients’ visits, and what they leave, are shown only to the clinic’s owner and its doctors.')}
        </Alert>
      )}
      <ShownScreen screen={screen} />
    </>
  )
}
