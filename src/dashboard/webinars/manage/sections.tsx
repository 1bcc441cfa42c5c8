/*
 * Holds the sections of the webinar dialog, along with the small cards and texts they are built
 * from. The sections get the same props from the dialog and keep no state of their own: facts
 * about the webinar come from webinar, and actions go back through callbacks. Missing callbacks
 * and empty links make their buttons or cards disappear. The overview decides what the host can do
 * next, while the others mostly wrap a panel, a form or links to copy.
 */
import { Code, ExternalLink, LayoutTemplate, Link2, type LucideIcon, Mail, Play, Rocket } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { firstText, textOf } from '@protocol/fields'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Card, CardTitle } from '@/components/ui/Card'
import { describeClosed } from '@/dashboard/schedule/actions/scheduleRules'
import { scheduledSessionType } from '@/dashboard/sessions/sessionRecord'
import { startActionLabel } from '@/dashboard/sessions/start/sessionStartAccess'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { safeLink } from '@/lib/safety/safeLink'
import { isLiveStreamType } from '@/public/model/page/sessionNoun'
import { buildPostEventReplayPath } from '@/public/model/replay/replayPaths'
import { WebinarAnalyticsPanel } from '../analytics/WebinarAnalyticsPanel'
import { RegistrationNumbersCard, WebinarSnapshot } from '../analytics/WebinarSnapshot'
import { SessionEditForm } from '../settings/SessionEditForm'
import type { ManagedWebinar } from './useManagedWebinar'
import type { WebinarManageDialogProps } from './WebinarManageDialog'

export interface SectionProps extends WebinarManageDialogProps {
  /**
   * The dialog renders sections only while it has a session, so they need not check for one.
   */
  session: NonNullable<WebinarManageDialogProps['session']>
  webinar: ManagedWebinar
  /** Tells whether leaving the section would lose changes. */
  onDirtyChange: (isDirty: boolean) => void
}

/**
 * When safeLink gives back an empty text, undefined drops the href altogether. An empty href would
 * point to the current page and open it a second time.
 */
function OpenInTab({ link, children }: { link: string; children: ReactNode }) {
  return (
    <Button asChild variant="outline">
      <a href={safeLink(link) || undefined} target="_blank" rel="noreferrer">
        <ExternalLink aria-hidden />
        {children}
      </a>
    </Button>
  )
}

/**
 * The icon is renamed with a capital because JSX takes a lowercase name for an HTML tag.
 */
function TopicCard({
  icon: Icon,
  title,
  children,
}: {
  icon: LucideIcon
  title: string
  children: ReactNode
}) {
  return (
    <Card className="grid max-w-180 grid-cols-1 justify-items-start gap-3 p-5 text-sm">
      <CardTitle className="flex items-center gap-2">
        <Icon aria-hidden className="size-4 text-highlight" />
        {title}
      </CardTitle>
      {children}
    </Card>
  )
}

function LinkCopyCard({
  label,
  link,
  icon = Link2,
  hint,
}: {
  label: string
  link: string
  icon?: LucideIcon
  hint?: string
}) {
  // An empty link removes the whole card, so callers can pass attendeeLink without a check of
  // their own.
  if (!link) return null
  return (
    <TopicCard icon={icon} title={label}>
      <code className="w-full rounded-lg bg-muted p-3 text-xs wrap-anywhere select-all">{link}</code>
      {hint && <p className="text-muted-foreground">{hint}</p>}
      <CopyButton value={link} size="sm" />
    </TopicCard>
  )
}

type NextStepProps = Pick<SectionProps, 'session' | 'webinar' | 'startAccess' | 'onPublish' | 'onStart'>

/** What its host does with it next. */
export function NextStep({ session, webinar: { state }, startAccess, onPublish, onStart }: NextStepProps) {
  const t = useTranslation()
  // The start link wins, and the meeting link serves only when the first is empty.
  const link = textOf(session.start_link) || textOf(session.meeting_link)
  // Drafts are settled before anything about starting, so a draft never shows a start button, even
  // if it has a link. Without onPublish it shows nothing.
  if (state.is_draft)
    return (
      onPublish && (
        <Button onClick={() => onPublish(session)}>
          <Rocket aria-hidden />
          {t('Publish')}
        </Button>
      )
    )
  // Only an explicit false in canOpen blocks the start. When startAccess is not given, can_start
  // and the link decide alone.
  if (!state.can_start || !link || startAccess?.canOpen === false) return null
  const type = scheduledSessionType(session)
  const kind = { isWebinar: type === 'webinar', isLiveStream: isLiveStreamType(type) }
  // The words come from startActionLabel, which gets the access, whether the session is live, and
  // its kind. An upcoming meeting without startAccess, for example, reads Join.
  const label = t(startActionLabel(startAccess, { isLive: state.is_live, ...kind }))
  return onStart ? (
    <Button onClick={() => onStart(link)}>
      <Play aria-hidden />
      {label}
    </Button>
  ) : (
    <OpenInTab link={link}>{label}</OpenInTab>
  )
}

/**
 * Words the notice about manual approval. People who wait for approval come first; a free seat for
 * the waitlist is mentioned only when nobody does.
 */
function describeQueue(t: Translate, { pending, hasSeatForWaitlist }: ManagedWebinar): string {
  if (!pending && hasSeatForWaitlist)
    return t('A seat is free, and people on the waitlist get it only from you.')
  if (!pending) return t('New registrants must be approved before they can join.')
  const count = pending.value
  // Tested before the singular, so a lower bound of 1 reads as at least 1 and does not claim to be
  // exact.
  if (pending.floor) return t('At least {count} waiting for your approval.', { count })
  return count === 1
    ? t('1 registrant waiting for your approval.')
    : t('{count} registrants waiting for your approval.', { count })
}

/**
 * An error is named before loading, so a retry that is under way after a failure still says that
 * the report couldn't load. The text is returned untranslated, and Numbers passes it through t.
 */
function describeNoNumbers({ stats }: ManagedWebinar): string {
  if (stats.isError) return text("The full report couldn't load just now. Checking again shortly.")
  return stats.isLoading
    ? text('Loading webinar snapshot…')
    : text('Snapshot will appear once registrations start coming in.')
}

function Numbers({ webinar, session, onSectionChange }: SectionProps) {
  const t = useTranslation()
  const { id, stats, counts, state } = webinar
  // Numbers that were loaded once stay on screen even if a later refresh fails; refreshFailed
  // tells the snapshot about it.
  if (stats.data) {
    return (
      <WebinarSnapshot
        webinarId={id}
        stats={stats.data}
        refreshFailed={stats.isError}
        statusLabel={state.label}
        isMeeting={scheduledSessionType(session) === 'meeting'}
        onViewStats={() => onSectionChange('analytics')}
        onViewRegistrants={() => onSectionChange('registrants')}
      />
    )
  }
  // With no report at all, the registration counts can still be shown, as they arrive separately.
  // Only without those does the card fall back to a sentence.
  if (stats.isError && counts) return <RegistrationNumbersCard webinarId={id} registration={counts} />
  return (
    <Card className="p-12 text-center text-sm text-muted-foreground">{t(describeNoNumbers(webinar))}</Card>
  )
}

/**
 * Where a host watches the replay. The page for registrants would ask for an address that is on the
 * list, so the recording itself opens.
 */
function replayPathFor({ id, record }: ManagedWebinar): string {
  // The id may be stored under either spelling, and the first one that holds text is used.
  const recordingId = firstText(record, 'replay_recording_id', 'replayRecordingId')
  const access = textOf(record.replay_access)
  // Both parts are needed. With registration access but no recording id there is nothing to open
  // directly, so the path is built from the webinar's id, the access and the share token, as for
  // other kinds of access.
  return access === 'registration' && recordingId
    ? `${createPageUrl('Replay')}?recordingId=${encodeURIComponent(recordingId)}`
    : buildPostEventReplayPath(id, access, textOf(record.replay_share_token))
}

export function OverviewSection(props: SectionProps) {
  const t = useTranslation()
  // The approval notice needs manual approval and either someone pending or an event that is not
  // over. After the end it therefore stays only while people still wait. It is a warning when the
  // host has something to do, be it a pending person or a free seat for the waitlist, and plain
  // information otherwise.
  const { state, attendeeLink, isManual, pending, hasSeatForWaitlist } = props.webinar
  const review = (
    <Button size="sm" variant="outline" onClick={() => props.onSectionChange('registrants')}>
      {t('Review{#action}')}
    </Button>
  )
  return (
    <>
      <div className="flex flex-wrap gap-2 max-sm:*:grow">
        <NextStep {...props} />
        {state.can_watch_replay && (
          <Button asChild>
            <Link to={replayPathFor(props.webinar)}>{t('Watch Replay')}</Link>
          </Button>
        )}
        {attendeeLink && <CopyButton value={attendeeLink} label={t('Copy attendee link')} />}
        {attendeeLink && <OpenInTab link={attendeeLink}>{t('Open landing page')}</OpenInTab>}
      </div>
      {isManual && (pending || !state.is_ended) && (
        <Alert
          role="status"
          severity={pending || hasSeatForWaitlist ? 'warning' : 'info'}
          title={t('Manual approval is on')}
          action={review}
        >
          {describeQueue(t, props.webinar)}
        </Alert>
      )}
      <Numbers {...props} />
    </>
  )
}

/**
 * The panel gets the loading and error states along with the data and decides itself what to show.
 * The registration counts are handed over separately, so they are there even when the report is
 * not.
 */
export function AnalyticsSection({ session, webinar: { id, stats, counts } }: SectionProps) {
  const t = useTranslation()
  return (
    <>
      {session.recurringEvent === true && (
        <p className="mb-4 text-sm text-muted-foreground">
          {t(
            'Attendance, engagement and sales are those of the latest meeting. Earlier ones are in Meeting History.',
          )}
        </p>
      )}
      <WebinarAnalyticsPanel
        webinarId={id}
        stats={stats.data}
        isLoading={stats.isLoading}
        error={stats.error}
        registration={counts}
        isMeeting={scheduledSessionType(session) === 'meeting'}
      />
    </>
  )
}

export function SettingsSection({
  session,
  rooms,
  onSave,
  onCancel,
  onDelete,
  isSaving,
  onDirtyChange,
  onEditLanding,
  webinar,
}: SectionProps) {
  const t = useTranslation()
  // Empty for a webinar that is not closed. The notice only explains; the form below it is
  // rendered in both cases.
  const closed = describeClosed(webinar.record)
  return (
    <>
      {closed && (
        <Alert role="status" severity="info">
          {t(closed)}
        </Alert>
      )}
      <SessionEditForm
        {...{ session, rooms, onSave, onCancel, onDelete, isSaving, onDirtyChange }}
        variant="inline"
        onEditAdvanced={onEditLanding}
      />
    </>
  )
}

/**
 * The dialog leaves this section out when onEditEmails is missing. The check around the button is
 * still needed, because the callback is optional in the type.
 */
export function EmailsSection({ session, onEditEmails }: SectionProps) {
  const t = useTranslation()
  return (
    <TopicCard icon={Mail} title={t('Confirmation & reminder emails')}>
      <p className="text-muted-foreground">
        {t(
          'Registrants can get a confirmation email, reminders, and a replay email after the event. Choose in the full setup which of them go out, and add a note of your own.',
        )}
      </p>
      {onEditEmails && <Button onClick={() => onEditEmails(session)}>{t('Edit emails')}</Button>}
    </TopicCard>
  )
}

/**
 * An empty attendeeLink takes away the preview button here and, through LinkCopyCard, the card
 * with the link as well.
 */
export function LandingSection({ session, onEditLanding, webinar: { attendeeLink } }: SectionProps) {
  const t = useTranslation()
  return (
    <>
      <TopicCard icon={LayoutTemplate} title={t('Event landing page')}>
        <p className="text-muted-foreground">
          {t(
            'Your public registration page: hero image, headline, registration fields, branding, and approval mode. Edit it all in the full setup.',
          )}
        </p>
        <div className="flex flex-wrap gap-2">
          {onEditLanding && <Button onClick={() => onEditLanding(session)}>{t('Edit landing page')}</Button>}
          {attendeeLink && <OpenInTab link={attendeeLink}>{t('Preview')}</OpenInTab>}
        </div>
      </TopicCard>
      <LinkCopyCard label={t('Attendee link')} link={attendeeLink} />
    </>
  )
}

/**
 * Builds the HTML that a host pastes into another website. It holds a full address, since a bare
 * path would be looked up on that other site.
 */
function embedSnippet({ id, title }: ManagedWebinar): string {
  // Encoding keeps a character such as & in the id from starting another parameter.
  const address = toPublicAppUrl(`/EventLanding?id=${encodeURIComponent(id)}`)
  // The title ends up inside an attribute in double quotes, so its own double quotes become
  // entities. In The "Big" Tour the attribute would otherwise end right after The. An empty title
  // gets a general name, so that the frame still has one for screen readers.
  const name = (title || 'Webinar registration').replaceAll('"', '&quot;')
  return `<iframe src="${address}" width="100%" height="720" frameborder="0" title="${name}" allow="fullscreen"></iframe>`
}

export function ShareSection({ webinar }: Pick<SectionProps, 'webinar'>) {
  const t = useTranslation()
  // The embed snippet is built from the id, so without one there is nothing useful to share. A
  // draft gets the same sentence in place of its links.
  if (!webinar.id || webinar.state.is_draft)
    return (
      <p className="text-sm text-muted-foreground">
        {t('Share links become available once the webinar is published.')}
      </p>
    )
  return (
    <>
      <LinkCopyCard label={t('Attendee link')} link={webinar.attendeeLink} />
      <LinkCopyCard
        icon={Code}
        label={t('Embed snippet')}
        link={embedSnippet(webinar)}
        hint={t('Paste this into any website to embed your registration page.')}
      />
    </>
  )
}
