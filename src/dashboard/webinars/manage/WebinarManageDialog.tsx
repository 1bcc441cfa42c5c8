/*
 * Shows one webinar in a dialog that fills the screen, with a header, a navigation and the section
 * picked by the caller. The caller owns the session and the current section; the dialog keeps only
 * whether there are unsaved changes and which element had the focus before. A section reports
 * unsaved changes through onDirtyChange, and each way out, whether closing or switching, then asks
 * before it goes on. useManagedWebinar turns the session into the webinar data that the header,
 * the navigation and the sections share.
 */
import {
  ArrowLeft,
  ChartColumn,
  LayoutDashboard,
  LayoutTemplate,
  Mail,
  Send,
  Settings,
  Share2,
  Users,
} from 'lucide-react'
import { useState } from 'react'
import { textOf } from '@protocol/fields'
import { AmbientGlows } from '@/components/ambient/AmbientGlows'
import { ConfirmAddressBanner } from '@/components/chrome/ConfirmAddressBanner'
import { confirmDiscard } from '@/components/forms/useUnsavedWork'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { useGlidingMarker } from '@/components/ui/useGlidingMarker'
import { FollowUpCampaignsPanel } from '@/dashboard/events/follow-ups/FollowUpCampaignsPanel'
import { type Count, LOWER_BOUND_HINT } from '@/dashboard/registrants/model/registrationCounts'
import { RegistrantsPanel } from '@/dashboard/registrants/RegistrantsPanel'
import { scheduledSessionType, type SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { sessionStartTimeLabel } from '@/dashboard/sessions/sessionStartTimeLabel'
import { themeOfSessionType } from '@/dashboard/sessions/sessionTypeThemes'
import type { StartAccess } from '@/dashboard/sessions/start/sessionStartAccess'
import { text, useTranslation } from '@/lib/language/translate'
import { formatEventTimeForVisitor } from '@/lib/time/eventTime'
import { CountText } from '../analytics/WebinarSnapshot'
import type { SessionEditFormProps } from '../settings/SessionEditForm'
import {
  AnalyticsSection,
  EmailsSection,
  LandingSection,
  OverviewSection,
  type SectionProps,
  SettingsSection,
  ShareSection,
} from './sections'
import { useManagedWebinar } from './useManagedWebinar'

/**
 * The picked props are those of the session form and pass through to the settings section
 * unchanged. The session may be missing here, which means closed; SectionProps narrows it for
 * everything inside.
 */
export interface WebinarManageDialogProps extends Pick<
  SessionEditFormProps,
  'session' | 'rooms' | 'onSave' | 'onCancel' | 'onDelete' | 'isSaving'
> {
  /** An unknown one shows the overview. */
  section?: string
  startAccess?: StartAccess
  onSectionChange: (section: string) => void
  onClose: () => void
  /**
   * Without it, a draft has no publish button in its overview.
   */
  onPublish?: (session: SessionRecord) => void
  /**
   * Receives the link to start with. Without it, the overview offers that link as one that opens
   * in a new tab.
   */
  onStart?: (link: string) => void
  /**
   * Its presence also decides whether the emails section is offered at all.
   */
  onEditEmails?: (session: SessionRecord) => void
  /**
   * Its presence decides whether the landing section is offered. The settings form gets it too, as
   * onEditAdvanced.
   */
  onEditLanding?: (session: SessionRecord) => void
}

/**
 * These two adapt the common section props to panels that take an id. The registrants panel is
 * given no onDirtyChange, so it cannot hold back the host from leaving.
 */
const RegistrantsSection = ({ webinar }: SectionProps) => <RegistrantsPanel webinarId={webinar.id} />
const FollowUpsSection = ({ webinar, onDirtyChange }: SectionProps) => (
  <FollowUpCampaignsPanel folderId={webinar.id} onDirtyChange={onDirtyChange} />
)

/**
 * The order here is the order in the navigation. The first entry is also the fallback for a
 * section that is not found, so it should be one that sectionsOf keeps in all cases.
 */
const SECTIONS = [
  { id: 'overview', label: text('Overview'), Icon: LayoutDashboard, Content: OverviewSection },
  { id: 'registrants', label: text('Registrants'), Icon: Users, Content: RegistrantsSection },
  { id: 'analytics', label: text('Analytics'), Icon: ChartColumn, Content: AnalyticsSection },
  { id: 'emails', label: text('Emails'), Icon: Mail, Content: EmailsSection },
  { id: 'landing', label: text('Landing page'), Icon: LayoutTemplate, Content: LandingSection },
  { id: 'followups', label: text('Follow-ups'), Icon: Send, Content: FollowUpsSection },
  { id: 'share', label: text('Share'), Icon: Share2, Content: ShareSection },
  { id: 'settings', label: text('Settings'), Icon: Settings, Content: SettingsSection },
] as const

/** Only webinars have settings for their page and mails. */
const sectionsOf = ({ onEditEmails, onEditLanding }: Partial<WebinarManageDialogProps>) =>
  SECTIONS.filter(({ id }) => (id !== 'emails' || onEditEmails) && (id !== 'landing' || onEditLanding))

/** The host's hub for one webinar. It fills the screen for as long as it has a session. */
export function WebinarManageDialog({ session, ...props }: WebinarManageDialogProps) {
  // OpenDialog is mounted only while there is a session. Its hooks can rely on one, and its state,
  // including the remembered focus, starts afresh at each opening.
  return session ? <OpenDialog {...props} session={session} /> : null
}

function OpenDialog(given: Omit<SectionProps, 'webinar' | 'onDirtyChange'>) {
  const webinar = useManagedWebinar(given.session)
  // Read during the first render, before the dialog moves the focus into itself. A later read
  // would find an element inside the dialog, which is gone by the time the focus has to return.
  const [opener] = useState(() => document.activeElement)
  // Looks only among the sections on offer. An unknown word, no word at all, or emails without
  // onEditEmails all end at the overview. From here on id is the section that counts, not
  // given.section.
  const { id, Content } = sectionsOf(given).find((one) => one.id === given.section) ?? SECTIONS[0]
  const [isDirty, setIsDirty] = useState(false)
  // Goes at once when nothing is unsaved, and otherwise only after the host confirms. A refusal
  // leaves the dialog and its section as they are.
  const leave = async (go: () => void) => {
    if (!isDirty || (await confirmDiscard())) go()
  }
  // The entries after the spread must stay after it, because they replace the caller's own
  // callbacks. That way the header, the navigation, the Escape key and links within a section all
  // pass through leave.
  const props: SectionProps = {
    ...given,
    webinar,
    section: id,
    onDirtyChange: setIsDirty,
    onClose: () => void leave(given.onClose),
    onSectionChange: (next) => void leave(() => given.onSectionChange(next)),
  }
  // Takes over from the dialog's own return of focus, which preventDefault turns off. The element
  // that had the focus gets it back if it can still be seen.
  const returnFocus = (event: Event) => {
    event.preventDefault()
    // offsetParent is null for an element that was removed from the page or is hidden with
    // display: none. Focusing such an element would do nothing, so the scheduler's trigger takes
    // its place, and if that is not there either, the focus is left alone.
    const isThere = opener instanceof HTMLElement && opener.offsetParent !== null
    const target = isThere ? opener : document.querySelector<HTMLElement>('[data-scheduler-trigger]')
    target?.focus()
  }
  // The dialog is open for as long as it is rendered; closing means that the caller takes the
  // session away. The key on the scrolling area changes with the webinar and the section, so each
  // starts at the top with fresh state and plays the fade again.
  return (
    <Dialog open onOpenChange={props.onClose}>
      <DialogContent
        data-webinar-manage-dialog=""
        closeButton={false}
        className="flex h-dvh max-h-none w-full max-w-none flex-col gap-0 overflow-hidden rounded-none border-0 bg-background p-0 pt-[env(safe-area-inset-top)]"
        // Only toasts and other dialogs lie outside: a press on them must not close this one.
        onInteractOutside={(event) => event.preventDefault()}
        onCloseAutoFocus={returnFocus}
      >
        <AmbientGlows />
        <ManageHeader {...props} />
        {/* The dialog covers the page's own banner. */}
        <ConfirmAddressBanner />
        <div className="relative flex min-h-0 flex-1 max-lg:flex-col">
          <SectionNavigation {...props} />
          <div
            key={`${webinar.id}/${id}`}
            className="min-w-0 flex-1 overflow-y-auto motion-safe:animate-fade-in"
          >
            <div className="grid max-w-320 grid-cols-1 gap-4 p-4 lg:p-6">
              <Content {...props} />
            </div>
          </div>
        </div>
      </DialogContent>
    </Dialog>
  )
}

/**
 * Returns the text before translation, with {count} for the header to fill in. The lower bound is
 * tested first: a value of 1 with floor set reads as at least 1, and only an exact 1 takes the
 * singular.
 */
function pendingText({ value, floor }: Count): string {
  if (floor) return text('At least {count} pending')
  return value === 1 ? text('{count} pending{#one}') : text('{count} pending')
}

function ManageHeader({ session, onClose, webinar: { title, state, pending, start, now } }: SectionProps) {
  const t = useTranslation()
  // Colours the state badge while the webinar is not live; a live one shows as success even before
  // this is looked at.
  const stillTone = state.is_cancelled ? 'destructive' : 'outline'
  // The time left is added only for a published webinar whose start is still to come. Without a
  // start this is falsy, and nothing follows the text for a missing date.
  const isAhead = start && start > now && state.lifecycle === 'published'
  return (
    <header className="relative flex items-center gap-3 border-b px-4 py-3">
      <Button variant="ghost" size="icon" aria-label={t('Back to schedule')} onClick={onClose}>
        <ArrowLeft aria-hidden />
      </Button>
      <div className="min-w-0">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <DialogTitle className="line-clamp-2 text-lg tracking-tight">
            {title || t('Untitled webinar')}
          </DialogTitle>
          <Badge variant="secondary">{t(themeOfSessionType(scheduledSessionType(session)).label)}</Badge>
          {/* The schedule calls it "Ended". */}
          {state.state === 'replay' && <Badge variant="outline">{t('Ended')}</Badge>}
          <Badge variant={state.is_live ? 'success' : stillTone}>{t(state.label)}</Badge>
          {pending && (
            <Badge variant="warning" title={pending.floor ? t(LOWER_BOUND_HINT) : undefined}>
              {t(pendingText(pending), { count: pending.value })}
            </Badge>
          )}
        </div>
        <DialogDescription className="mt-0.5">
          {start
            ? formatEventTimeForVisitor(start, textOf(session.timezone), { weekday: 'short' })
            : t('No date set')}
          {isAhead && ` · ${sessionStartTimeLabel(start, now, { t })}`}
        </DialogDescription>
      </div>
    </header>
  )
}

/** On a phone the row of sections is wider than the screen. */
const bringIntoView = (entry: HTMLElement | null) =>
  entry?.scrollIntoView({ block: 'nearest', inline: 'center' })

/**
 * bringIntoView is passed as a ref and is the same function at each render, so React calls it when
 * an entry becomes the current one and not at every update. An inline function would scroll the
 * row again with each render.
 */
function SectionNavigation(props: SectionProps) {
  // This onSectionChange is the guarded one from OpenDialog. Pressing the current entry does
  // nothing, so it cannot raise the question about unsaved changes.
  const { section, onSectionChange, webinar } = props
  const { pending } = webinar
  const t = useTranslation()
  const marker = useGlidingMarker(section)
  return (
    <nav
      aria-label={t('Webinar')}
      className="relative flex shrink-0 gap-1 overflow-x-auto p-2 max-lg:border-b lg:w-52 lg:flex-col lg:border-r lg:p-3"
    >
      <span
        ref={marker}
        aria-hidden
        className="absolute top-0 left-0 rounded-lg bg-primary/15 duration-300 motion-safe:data-placed:transition-all"
      />
      {sectionsOf(props).map(({ id, label, Icon }) => (
        <Button
          key={id}
          ref={id === section ? bringIntoView : undefined}
          variant="ghost"
          aria-current={id === section ? 'page' : undefined}
          data-active={id === section ? '' : undefined}
          className="justify-start px-3 text-muted-foreground data-active:text-foreground data-active:hover:bg-transparent"
          onClick={() => id !== section && onSectionChange(id)}
        >
          <Icon aria-hidden />
          {t(label)}
          {id === 'registrants' && pending && (
            <Badge
              variant="warning"
              className="ml-auto bg-background max-lg:hidden"
              aria-label={pending.floor ? t('at least {count}', { count: pending.value }) : undefined}
            >
              <CountText count={pending} />
            </Badge>
          )}
        </Button>
      ))}
    </nav>
  )
}
