/*
 * Turns a landing event into the texts, lists and numbers that templates draw, so that they
 * needn't deal with alternative field names or half-filled entries. `readLandingContent` is the
 * entry point: it picks the time zone, joins the start with the rhythm of a series, and drops list
 * entries that lack what they need to be shown.
 */
import { firstText, isRecord, listOf, numberOrNull, trimmedTextOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { translate } from '@/lib/language/translate'
import { formatEventTimeForVisitor } from '@/lib/time/eventTime'
import { formatLongDay } from '@/lib/time/formats'
import { getViewerTimeZone, normalizeTimeZone } from '@/lib/time/timeZones'
import { isLiveStreamType, sessionNounOf } from '../page/sessionNoun'
import type { LandingEvent } from './landingEvent'

export interface LandingPerson {
  name: string
  title: string
  photo: string
  bio: string
}

export type LandingContent = ReturnType<typeof readLandingContent>

const textsOf = (list: unknown) => listOf(list).map(trimmedTextOf).filter(Boolean)
const recordsOf = (list: unknown) => listOf(list).filter(isRecord)

/**
 * Stands in for a speaker if the event lists none with a name. A stored title without a name gives
 * no organizer.
 */
function readOrganizer(event: LandingEvent): LandingPerson | undefined {
  const name = firstText(event, 'organizer_name', 'organizerName', 'host_name', 'hostName')
  const title =
    firstText(event, 'organizer_title', 'organizerTitle', 'host_title', 'hostTitle') || text('Organizer')
  return name ? { name, title, photo: '', bio: '' } : undefined
}

function readZone(event: LandingEvent): string {
  const zone = firstText(event, 'timezone', 'time_zone') || firstText(event.settings, 'timezone', 'timeZone')
  // An event without a zone is shown in the visitor's own; one that names a zone keeps to it, with
  // 'UTC' handed over as the fallback.
  return zone ? normalizeTimeZone(zone, 'UTC') : getViewerTimeZone()
}

/** The kind of event, for headings: "Webinar". */
export function readTypeLabel(event: LandingEvent): string {
  const type = firstText(event, 'type') || sessionNounOf(event)
  if (isLiveStreamType(type)) return text('Live Stream')
  // Underscores go first, because `\b` sees no word boundary at them: 'round_table' becomes 'Round
  // Table', and in the other order it would end as 'Round table'.
  return type.replaceAll('_', ' ').replace(/\b\w/g, (letter) => letter.toUpperCase())
}

const REPEATS = new Map<unknown, string>([
  ['daily', text('Daily')],
  ['weekly', text('Weekly')],
  ['biweekly', text('Every two weeks')],
  ['monthly', text('Monthly')],
  ['monthly_last_day', text('Monthly on the last day')],
])

function describeRhythm({ repeats, repeats_until }: LandingEvent): string {
  const often = translate(REPEATS.get(repeats) ?? '')
  if (!often || !repeats_until) return often
  // Noon UTC, formatted in UTC, keeps the calendar day: '2099-01-08' reads as January 8 in
  // whatever zone the visitor is.
  const date = formatLongDay(`${repeats_until}T12:00:00Z`, { timeZone: 'UTC' })
  return translate('{rhythm} until {date}', { rhythm: often, date })
}

/** "Tuesday, March 4 · 9:30 AM EST · Weekly until April 1, 2025". */
function describeStart(event: LandingEvent, zone: string): string {
  const { date_time_start } = event
  const start = date_time_start ? formatEventTimeForVisitor(date_time_start, zone) : ''
  const rhythm = describeRhythm(event)
  // A rhythm is shown only behind a date, so a series without a start gives an empty text.
  return start && rhythm ? `${start} · ${rhythm}` : start
}

/** What the host wrote for a landing page, whatever shape the record has. */
export function readLandingContent(event: LandingEvent) {
  const [tagline, description] = [firstText(event, 'hero_subheadline'), firstText(event, 'description')]
  const zone = readZone(event)
  const speakers = recordsOf(event.speakers)
    .map((one): LandingPerson => ({
      name: firstText(one, 'name'),
      title: firstText(one, 'title'),
      photo: firstText(one, 'photo_url'),
      bio: firstText(one, 'bio'),
    }))
    .filter(({ name }) => name)
  // Everything that isn't marked as a testimonial is treated as a logo entry. The two lists are
  // split below: a testimonial needs content, while a logo entry needs just one of content, author
  // or image.
  const proof = recordsOf(event.social_proof_elements).map((one) => ({
    isQuote: one.type === 'testimonial',
    content: firstText(one, 'content'),
    author: firstText(one, 'author'),
    logo: firstText(one, 'logo_url'),
  }))
  // With the tagline 'A' and the description 'B', `subheadline` is 'A' and `extraDescription` is
  // 'B'. Without a tagline, `subheadline` takes 'B' and `extraDescription` stays empty, so that a
  // page showing both doesn't repeat a text.
  return {
    name: firstText(event, 'name', 'title'),
    headline: firstText(event, 'hero_headline', 'title', 'name'),
    tagline,
    subheadline: tagline || description,
    extraDescription: tagline && description !== tagline ? description : '',
    typeLabel: readTypeLabel(event),
    startText: describeStart(event, zone),
    minutes: numberOrNull(event.duration_minutes),
    seats: numberOrNull(event.capacity_total),
    seatsLeft: numberOrNull(event.capacity_remaining),
    image: firstText(event, 'hero_image_url', 'cover_image_url'),
    logo: firstText(event, 'logo_url') || firstText(event.settings, 'logo_url'),
    bullets: textsOf(event.hero_bullets),
    agenda: textsOf(event.agenda_items),
    speakers,
    person: speakers[0] ?? readOrganizer(event),
    testimonials: proof.filter(({ isQuote, content }) => isQuote && content),
    logos: proof.filter(({ isQuote, content, author, logo }) => !isQuote && (content || author || logo)),
    faq: recordsOf(event.faq)
      .map((one) => ({ question: firstText(one, 'question'), answer: firstText(one, 'answer') }))
      .filter(({ question, answer }) => question && answer),
  }
}
