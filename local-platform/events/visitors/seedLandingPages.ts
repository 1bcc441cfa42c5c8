/*
 * Fills a platform with webinars and event pages for one host, with start dates counted from the
 * platform's clock. Each entry of the page list first becomes a stored session, because the page
 * made after it needs that session's id for its link. Title, line, layout and start come from the
 * entry, while the bullets, agenda, speakers, quotes and FAQ are the same on all pages.
 */
import { DAY_MS } from '@protocol/durations'
import type { Platform } from '../../platform'
import { eventPagesIn } from '../eventRecords'
import { storeSession } from '../schedule/storeSession'

/**
 * Spread as it stands into the published pages and the draft, so its keys have to be field names
 * of an event page.
 */
const CONTENT = {
  heroBullets: [
    'Real examples from teams like yours',
    'A checklist to use the next morning',
    'Twenty minutes for your questions',
    'Slides and replay afterwards',
  ],
  agendaItems: [
    'Where most teams lose their first week',
    'Three changes that paid off, with numbers',
    'A live review of two volunteers',
    'Your questions',
  ],
  speakers: [
    {
      name: 'Maya Lindqvist',
      title: 'Head of Design, Lumen Labs',
      bio: 'Maya has led product design for twelve years, and still answers support tickets on Fridays.',
    },
    {
      name: 'Tomás Ferreira',
      title: 'Customer Research',
      bio: 'Tomás has watched four hundred people use our product for the first time.',
    },
  ],
  socialProofElements: [
    {
      type: 'testimonial',
      content: 'The one hour this quarter that changed how we work.',
      author: 'Priya Nair, Fernhill',
    },
    {
      type: 'testimonial',
      content: 'No slides full of theory. We used it the same afternoon.',
      author: 'Tom Weber, Oakline',
    },
  ],
  faq: [
    { question: 'Will there be a replay?', answer: 'Yes. Everybody who registers gets it by email.' },
    {
      question: 'Do I need to install anything?',
      answer: 'No. Your personal link opens in the browser, on a phone too.',
    },
  ],
}

/**
 * Only the session with manual approval takes these. Its visitors may leave out the company but
 * must choose a team size.
 */
const QUESTIONS = [
  { id: 'company', label: 'Company', type: 'text', required: false, enabled: true },
  {
    id: 'team_size',
    label: 'Team size',
    type: 'select',
    options: ['1–10', '11–50', 'More than 50'],
    required: true,
    enabled: true,
  },
]

/**
 * The order counts: an entry's position sets its start day, and the first entry also gets the
 * draft. Whatever is under `session` goes to the session, and `capacityLimit` is repeated on the
 * page as its total.
 */
const PAGES = [
  {
    layout: 'standard',
    title: 'Designing calm software',
    line: 'How to build products that people trust with their whole working day.',
    session: { smsReminders: true },
  },
  {
    layout: 'classic_saas',
    title: 'Onboarding that pays for itself',
    line: 'Turn more trials into customers without adding a single pop-up.',
    color: '#1d4ed8',
    session: { approvalMode: 'manual', capacityLimit: 200, registrationFields: QUESTIONS },
  },
  {
    layout: 'centered_big_promise',
    title: 'Close the deal on the first call',
    line: 'The demo structure behind our best quarter, step by step.',
    session: { capacityLimit: 2, enableWaitlist: true },
  },
  {
    layout: 'background_card',
    title: 'The remote offsite playbook',
    line: 'Plan three days that a scattered team will talk about all year.',
    color: '#0f766e',
    picture: 'nature2',
    session: { capacityLimit: 1 },
  },
  {
    layout: 'agenda_first',
    title: 'Customer research in a week',
    line: 'Five days, eight interviews, one decision you can stand behind.',
    color: '#312e81',
    accent: '#0ea5e9',
    session: {},
  },
  {
    layout: 'evergreen_on_demand',
    title: 'Your first live launch',
    line: 'A forty-minute masterclass, whenever it suits you.',
    accent: '#06b6d4',
    session: {},
  },
  {
    layout: 'editorial_event',
    title: 'The craft of speaking live',
    line: 'An evening on attention, nerves, and saying one thing well.',
    color: '#9a3412',
    accent: '#eab308',
    session: { capacityLimit: 120 },
  },
]

/** One webinar in each template, each with an event page that has everything a page can show; and a draft page. */
export function seedLandingPages(platform: Platform, hostId: string) {
  // Rounds down to midnight UTC, so seeding at any hour of one UTC day gives the same dates.
  const today = Math.floor(platform.clock.now() / DAY_MS) * DAY_MS
  // Gives 16:00 UTC on the day that is `days` after today, which is 17:00 in Berlin in winter and
  // 18:00 in summer.
  const at = (days: number) => new Date(today + days * DAY_MS + 16 * 3_600_000).toISOString()
  for (const [index, { layout, title, line, color, accent, picture, session }] of PAGES.entries()) {
    const image = picture && `/backgrounds/${picture}.webp`
    // The first entry starts in 4 days, the second in 7 and the seventh in 22, so no two webinars
    // fall on one day.
    const start = at(4 + index * 3)
    const shared = {
      title,
      description: line,
      durationMinutes: 60,
      timezone: 'Europe/Berlin',
      layoutType: layout,
    }
    // The entry's own settings come before the fixed ones in this object, so an entry cannot
    // change the status, the type or the start.
    const { id } = storeSession(
      platform,
      { ownerId: hostId, createdBy: hostId },
      {
        ...shared,
        ...session,
        status: 'scheduled',
        sessionType: 'webinar',
        scheduledStart: start,
        requireRegistration: true,
        hostName: 'Maya Lindqvist',
        hostTitle: 'Head of Design, Lumen Labs',
        registrationPageBranding: {
          customPrimaryColor: color,
          customAccentColor: accent,
          heroBackgroundUrl: image,
        },
      },
    )
    const page = {
      ...shared,
      ...CONTENT,
      ownerId: hostId,
      name: title,
      heroSubheadline: line,
      heroImageUrl: image,
      linkedMeetingId: id,
      dateTimeStart: start,
    }
    // Without a limit in the entry, `capacityTotal` is undefined. For other layouts the condition
    // at the end is false, and spreading false adds nothing; the on-demand page gets three times
    // to choose from, on the next three days.
    eventPagesIn(platform).create({
      ...page,
      status: 'published',
      brandPrimaryColor: color,
      brandAccentColor: accent,
      capacityTotal: session.capacityLimit,
      showCountdown: true,
      showLimitedSeats: true,
      seatsThresholdWarning: 10,
      ...(layout === 'evergreen_on_demand' && {
        format: 'evergreen',
        evergreenCtaType: 'time_slot_picker',
        evergreenTimes: [at(1), at(2), at(3)],
      }),
    })
    // The later keys replace the name and title from `page`. The draft links to the same session
    // as the published page, so no further session is stored for it.
    if (index === 0)
      eventPagesIn(platform).create({
        ...page,
        status: 'draft',
        name: `${title} (new page)`,
        title: `${title} (new page)`,
      })
  }
}
