/*
 * Shows a row of buttons and, below it, either the meeting history or the schedule panel. The
 * address is the only state: a button sets the console tab, and the next render works out from the
 * query which section is current. Clinic team members get no link to their events, and the access
 * also shapes which sections are offered.
 */
import { ClipboardList, Film } from 'lucide-react'
import { Link } from 'react-router'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Skeleton } from '@/components/ui/Skeleton'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { createPageUrl } from '@/lib/links/pageUrl'
import { cn } from '@/lib/look/classNames'
import { useWorkspace } from '../access/WorkspaceProvider'
import { useConsoleAddress } from '../navigation/useConsoleAddress'
import { MeetingHistory } from '../sessions/history/MeetingHistory'
import { LazyPanelBoundary } from '../sessions/LazyPanelBoundary'
import { chooseSessionSection } from '../sessions/sessionSections'

/**
 * Declared once at module level, because a lazy component made during render would be a new type
 * each time and would remount the panel. The history is imported directly, so only the schedule
 * has to wait for a script.
 */
const SchedulePanel = lazyPage(() => import('../sessions/SchedulePanel'))

/** What a host plans and has held: a new session, the schedule, and the history. */
export default function SessionsSection() {
  const t = useTranslation()
  const { access } = useWorkspace()
  const { query, setConsoleTab } = useConsoleAddress()
  // `offered` gives the buttons and `current` decides which one is pressed and what is shown
  // below. An address without `tab` is passed as an empty string, so the choice of a default is
  // left to chooseSessionSection.
  const { offered, current } = chooseSessionSection(query.get('tab') ?? '', !access.clinicTeamMember)
  // Each button goes to the first of its section's tabs. One `ml-auto` pushes the end of the row
  // to the right: it sits on My Events when that is shown, and otherwise on the session library.
  // In the lower part, the error boundary surrounds the loading one, so that a script that fails
  // to load ends in the alert. Going between creating and the schedule stays in the same branch,
  // so the panel remains mounted and just gets another `isCreating`.
  return (
    <div className="flex flex-col gap-6">
      <nav aria-label={t('Sessions')} className="flex flex-wrap items-center gap-2">
        {offered.map(({ id, label, icon: Icon, tabs: [tab] }) => (
          <Button
            key={id}
            // Only beside the history: the schedule has a main button of its own.
            variant={id === 'CREATE' && current.id === 'MEETING_HISTORY' ? 'default' : 'outline'}
            className="aria-pressed:border-primary aria-pressed:bg-primary/15 max-sm:grow max-sm:px-2.5"
            aria-pressed={id === current.id}
            onClick={() => setConsoleTab(tab)}
          >
            <Icon aria-hidden className="max-sm:hidden" />
            {t(label)}
          </Button>
        ))}
        {!access.clinicTeamMember && (
          <Button
            asChild
            variant="ghost"
            className="text-muted-foreground max-sm:grow md:ml-auto"
            title={t('Your event pages and webinars, and who is coming.')}
          >
            <Link to={createPageUrl('UserEvents')}>
              <ClipboardList aria-hidden />
              {t('My Events')}
            </Link>
          </Button>
        )}
        <Button
          variant="ghost"
          className={cn('text-muted-foreground max-md:hidden', access.clinicTeamMember && 'ml-auto')}
          title={t('Open the recordings library')}
          onClick={() => setConsoleTab('recordings')}
        >
          <Film aria-hidden />
          {t('Session library')}
        </Button>
      </nav>
      {current.id === 'MEETING_HISTORY' ? (
        <MeetingHistory
          clinicHandoffs={access.isClinic}
          heading={
            <div className="min-w-0">
              <h2 id={`sessions-section-${current.id}`} className="text-xl font-semibold tracking-tight">
                {t(current.label)}
              </h2>
              {current.subtitle && <p className="text-sm text-muted-foreground">{t(current.subtitle)}</p>}
            </div>
          }
        />
      ) : (
        <LazyPanelBoundary renderError={() => <Alert>{t('Could not load your schedule.')}</Alert>}>
          <LoadBoundary pending={<Skeleton className="h-96 rounded-xl" />}>
            <SchedulePanel isCreating={current.id === 'CREATE'} />
          </LoadBoundary>
        </LazyPanelBoundary>
      )}
    </div>
  )
}
