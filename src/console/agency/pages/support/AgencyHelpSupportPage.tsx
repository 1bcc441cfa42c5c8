/*
 * Brings together help links, a form for a new ticket and a short list of recent ones. The form
 * and the list do not talk to each other directly: the form writes the server's answer into the
 * agency cache under 'support', the same name the list queries. The resource cards depend only on
 * constants and build settings.
 */
import { Activity, BookOpen, CircleHelp, CirclePlay } from 'lucide-react'
import { useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { text, useTranslation } from '@/lib/language/translate'
import { HELP_CENTER_BASE_URL, SUPPORT_EMAIL } from '@/lib/links/helpLinks'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { useAgencyQuery } from '../../agencyQueries'
import { formatAgencyDateTime } from '../../records/agencyFormats'
import { AgencyPageHeader, AgencySection, EmptyLine, SuccessLine, TwoLines } from '../../shell/pageParts'
import { ContactSupportForm } from './ContactSupportForm'
import { TicketStatusBadge } from './TicketStatusBadge'

/**
 * Caps the list on this page. The tickets keep the order in which they arrive, as nothing here
 * sorts them.
 */
const TICKETS_SHOWN = 4
/**
 * Whether an entry has an address decides how it is drawn: as a link with one, as a button with a
 * notice without one. The titles are marked with text() here and translated on drawing, because
 * this list is built before any component runs. They also serve as React keys, so they have to
 * differ.
 */
const RESOURCES = [
  {
    title: text('Documentation'),
    line: text('Comprehensive guides and walkthroughs'),
    icon: BookOpen,
    address: HELP_CENTER_BASE_URL,
  },
  {
    title: text('Video Tutorials'),
    line: text('Step-by-step video guides'),
    icon: CirclePlay,
    address: BUILD_ENV.VIDEO_TUTORIALS_URL,
  },
  {
    title: text('System Status'),
    line: text('Check service availability'),
    icon: Activity,
    // A card of the console's support tab tells it.
    address: '/Dashboard?tab=support',
  },
]
/**
 * Shared by the link and the button so that both look alike. The left alignment is there for the
 * button, whose text browsers centre by default.
 */
const RESOURCE_CARD =
  'focus-ring flex items-center gap-4 rounded-xl border bg-card p-4 text-left text-sm transition-colors hover:bg-muted'

/** A resource without an address says that it is still to come. */
function Resources() {
  const t = useTranslation()
  // One note serves all the cards, so a click on another card replaces the text.
  const [note, setNote] = useState('')
  const announce = (title: string) =>
    setNote(
      t('{title} is coming soon. Write to {email} if you need an update in the meantime.', {
        title: t(title),
        email: SUPPORT_EMAIL,
      }),
    )
  return (
    <>
      <div className="grid gap-3 @3xl:grid-cols-3 @3xl:gap-4">
        {RESOURCES.map(({ title, line, icon: Icon, address }) => {
          // Built once, so the link and the button cannot drift apart in what they show.
          const content = (
            <>
              <Icon aria-hidden className="size-10 shrink-0 rounded-lg bg-primary/15 p-2.5 text-primary" />
              <TwoLines first={t(title)} second={t(line)} />
            </>
          )
          // The address is tested before startsWith is called on it, so an entry without one never
          // gets that far. A mailto address opens in place, since a new tab would stay blank, and
          // the others open in a new tab.
          return address ? (
            <a
              key={title}
              href={address}
              target={address.startsWith('mailto:') ? undefined : '_blank'}
              rel="noopener noreferrer"
              className={RESOURCE_CARD}
            >
              {content}
            </a>
          ) : (
            <button key={title} type="button" className={RESOURCE_CARD} onClick={() => announce(title)}>
              {content}
            </button>
          )
        })}
      </div>
      <SuccessLine>{note}</SuccessLine>
    </>
  )
}

function RecentTickets() {
  const t = useTranslation()
  const { data, isPending } = useAgencyQuery('support')
  // Loading has to be ruled out first, because data is missing then as well and would read as a
  // failure.
  if (isPending) return <EmptyLine>{t('Loading recent support tickets...')}</EmptyLine>
  // The test is on the data, not on an error, so tickets that are still held stay on show even if
  // a later refresh fails.
  if (!data) return <Alert>{t('Support tickets could not be loaded.')}</Alert>
  if (data.tickets.length === 0) return <EmptyLine>{t('No recent support tickets.')}</EmptyLine>
  // Of six tickets the first four are drawn, and with fewer than four slice simply returns them
  // all.
  return (
    <ul className="divide-y text-sm">
      {data.tickets.slice(0, TICKETS_SHOWN).map((ticket) => (
        <li key={ticket.id} className="flex items-center justify-between gap-3 py-3">
          <TwoLines
            first={ticket.subject}
            second={`${ticket.ticketNumber} · ${formatAgencyDateTime(ticket.createdAt)}`}
          />
          <TicketStatusBadge ticket={ticket} />
        </li>
      ))}
    </ul>
  )
}

/**
 * The two columns share the width 8 to 5 on wide containers and stack on narrow ones. items-start
 * keeps the shorter section from being stretched to the height of the other.
 */
export default function AgencyHelpSupportPage() {
  const t = useTranslation()
  return (
    <>
      <AgencyPageHeader
        title={
          <>
            <CircleHelp aria-hidden className="size-7 text-primary" />
            {t('Help & Support')}
          </>
        }
        subtitle={t('Get help and access support resources.')}
      />
      <Resources />
      <div className="grid items-start gap-6 @4xl:grid-cols-[8fr_5fr]">
        <AgencySection title={t('Contact Support')}>
          <ContactSupportForm />
        </AgencySection>
        <AgencySection title={t('Recent Tickets')}>
          <RecentTickets />
        </AgencySection>
      </div>
    </>
  )
}
