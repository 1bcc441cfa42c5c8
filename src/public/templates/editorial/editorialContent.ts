/*
 * Turns an event's content into the short texts and lists that the editorial page shows. The
 * functions keep no state and get the translator as an argument where they return finished text.
 * Tags and figure labels are returned untranslated, and the components translate them when
 * drawing.
 */
import { text, type Translate } from '@/lib/language/translate'
import { twoDigits } from '@/lib/time/clockTexts'
import { formatShortDay } from '@/lib/time/formats'
import type { LandingContent } from '../../model/landing/landingContent'
import { isFreeForAll } from '../../registration-form/formFacts'
import type { LandingProps } from '../../registration-form/registrationTypes'

/** The day in the visitor's time zone, like the time beside it, not in the event's. */
export const editorialShortDate = ({ event, eventState }: LandingProps, t: Translate): string =>
  formatShortDay(event.date_time_start) || (eventState.is_evergreen ? t('On demand') : t('Coming Soon'))

export function editorialSeatsLabel(
  { event, eventState, isListed }: LandingProps,
  { seats, seatsLeft }: LandingContent,
  t: Translate,
): string {
  // The first match wins, so the state of the event comes before any number of seats: a draft with
  // 40 seats reads "Draft".
  if (!eventState.can_join || eventState.state === 'registration_closed') return t(eventState.label)
  if (event.open_access && !eventState.is_ended) return t('No registration required')
  // Only an explicit false rules the waitlist out; a missing setting still offers it. A listed
  // visitor is not asked to join again.
  if ((seatsLeft !== null && seatsLeft <= 0) || event.no_seat_left)
    return event.waitlist_enabled === false || isListed ? t('All spots are taken') : t('Join the waitlist')
  if (seatsLeft === 1) return t('1 seat left')
  if (seatsLeft !== null) return t('{count} seats left', { count: seatsLeft })
  // Reached only when the number of seats left is unknown, so the capacity is named instead. Null
  // or zero falls through to the next line.
  if (seats === 1) return t('1 seat available')
  if (seats) return t('{count} seats available', { count: seats })
  if (eventState.is_evergreen) return t('Instant access')
  return isFreeForAll({ event }) ? t('Free registration') : t('Registration open')
}

/** The agenda, or the highlights of an event without one. */
export function editorialAgendaSegments({ agenda, bullets }: LandingContent) {
  // Highlights have no order in time, so all get the same tag; in an agenda the first entry is the
  // start.
  const tagOf = (position: number) => {
    if (agenda.length === 0) return text('Highlight')
    return position === 0 ? text('Start{#when}') : text('Session')
  }
  return (agenda.length > 0 ? agenda : bullets).map((title, index) => ({
    number: twoDigits(index + 1),
    title,
    tag: tagOf(index),
  }))
}

/**
 * The first speaker counts as the host; without speakers there is no profile.
 */
export function editorialHostProfile(content: LandingContent) {
  const [host] = content.speakers
  if (!host) return null
  // Takes the first character of at most the first two words: "June Ashby" gives "JA", and a third
  // word is ignored.
  const initials = host.name
    .split(/\s+/, 2)
    .map((word) => Array.from(word)[0])
    .join('')
    .toUpperCase()
  const stats = [
    [content.speakers.length, text('Hosts')],
    [content.seats, text('Capacity')],
    [content.agenda.length, text('Segments')],
  ] as const
  // Drops figures that are null or zero, so an event without a limit shows no capacity.
  return { ...host, initials, stats: stats.filter(([count]) => count) }
}

/** The headline in two lines: its last word stands alone. */
export function splitEditorialHeadline({ headline }: LandingContent, t: Translate): [string, string] {
  // "Shape Your First Bowl" becomes "Shape Your First" and "Bowl". A single word moves to the
  // first line and leaves the second empty.
  const words = (headline || t('Upcoming Event')).split(/\s+/)
  const last = words.pop() ?? ''
  return words.length > 0 ? [words.join(' '), last] : [last, '']
}
