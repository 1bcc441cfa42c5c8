/*
 * Lays out the integrations page and chooses which categories the current user gets. The access
 * hook supplies the role and limits, from which one flag for managers follows; that flag filters
 * the catalog and also decides whether an explanation appears above it. The cards come from the
 * catalog as finished elements and fetch their own status.
 */
import { Plug } from 'lucide-react'
import { Alert } from '@/components/ui/Alert'
import { PageHeader } from '@/components/ui/PageHeader'
import { useTranslation } from '@/lib/language/translate'
import { useConsoleAccess } from '../../access/WorkspaceProvider'
import { INTEGRATION_CATEGORIES } from './catalog'

/** The settings' list of all that the user can link, by category. */
export default function IntegrationsSection() {
  const t = useTranslation()
  // isKeptFromVisits also picks the wording of the note, so that a person learns which of the two
  // limits applies.
  const { currentRole, hasAllRooms, isKeptFromVisits } = useConsoleAccess()
  // An owner passes whatever the other two flags say. An admin needs all rooms and must not be
  // kept from visits: with hasAllRooms true and isKeptFromVisits true, the result is false.
  const isManager = currentRole === 'owner' || (currentRole === 'admin' && hasAllRooms && !isKeptFromVisits)
  // Somebody who is no manager but has a role keeps the categories marked for room hosts, such as
  // Live Streaming. With a null role the list is empty, and the "Available Now" heading goes with
  // it.
  const categories = INTEGRATION_CATEGORIES.filter(
    ({ isForRoomHosts }) => isManager || (isForRoomHosts && currentRole !== null),
  )
  return (
    <div className="mx-auto grid w-full max-w-300 grid-cols-1 gap-x-3 gap-y-8 xl:grid-cols-2">
      <div className="col-span-full -mb-2">
        <PageHeader
          icon={Plug}
          title={t('Integrations')}
          subtitle={t('Services that work with your sessions')}
        />
      </div>
      {!isManager && (
        <Alert severity="info" role="note" className="col-span-full">
          {isKeptFromVisits
            ? t(
                'Most integrations learn who visits the clinic, so only its owner and admins who are clinicians can manage them.',
              )
            : t(
                'Only the workspace owner, and admins who are not limited to certain rooms, can manage all integrations.',
              )}
        </Alert>
      )}
      {categories.length > 0 && (
        <h2 className="col-span-full -mb-2 flex items-center gap-2.5 text-xl font-semibold tracking-tight">
          <span aria-hidden className="size-2 rounded-full bg-success motion-safe:animate-pulse" />
          {t('Available Now')}
        </h2>
      )}
      {categories.map(({ name, description, icon: Icon, cards }) => (
        <section
          key={name}
          className="grid grid-cols-subgrid content-start gap-3 has-[article+article]:col-span-full"
        >
          <header className="col-span-full flex flex-wrap items-center gap-x-2">
            <Icon aria-hidden className="size-4 text-muted-foreground" />
            <h3 className="font-semibold">{t(name)}</h3>
            <p className="text-sm text-muted-foreground max-sm:w-full sm:ml-1">{t(description)}</p>
          </header>
          {cards}
        </section>
      ))}
    </div>
  )
}
