/*
 * Answers questions about the asker's meetings, recordings and leads by querying records and
 * writing the rows as markdown lines. `LOOK_UP_SKILLS` ties each answer to its trigger words, and
 * the first match answers, so a message that names both leads and meetings gets leads. Meetings
 * take the longest path: the question moves into the planning zone, its words give a span of days,
 * and repeating sessions are unfolded into single starts before they are sorted and cut.
 */
import { DAY_MS, MINUTE_MS } from '@protocol/durations'
import { utcDayOf } from '@protocol/utcDays'
import { readLeadContact } from '@/elements/records/lead-form/readLeadContact'
import { text } from '@/lib/language/text'
import { createRecurrence, isRecurrenceFrequency } from '@/lib/time/recurrence'
import { readZonedInstant, zonedDayOf } from '@/lib/time/wallClock'
import { resolveUserTimezone, type ZoneUser } from '@/lib/time/zonePreference'
import { type EventRecord, sessionsIn, startingWithin } from '../../events/eventRecords'
import { readSchedule, titleOf } from '../../events/eventSettings'
import { noneOf } from '../../ground/storage/conditions'
import { showAccount } from '../../workspace/account/accountFamily'
import { mayByRole, reachOf } from '../../workspace/entities/entityReach'
import { ENTITY_RULES } from '../../workspace/entities/entityRules'
import { listLatestLeads } from '../../workspace/leads/leadsFamily'
import { recordingsInReach } from '../../workspace/recordings/recordingAccess'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { type Answer, bullets, plain, type OxaQuestion, type Skill } from './conversations'

const MAX_RECENT = 5
const MAX_MEETINGS = 15

/** The asker's calendar day, some days from now, as YYYY-MM-DD. */
export function dayIn({ platform, zone }: OxaQuestion, days: number): string {
  const today = zonedDayOf(platform.clock.now(), zone)
  // A date alone parses as midnight UTC, where a day has 24 hours, so a clock change in the
  // asker's zone can't skip or repeat a day: 2025-03-08 plus 1 gives 2025-03-09.
  return utcDayOf(Date.parse(today) + days * DAY_MS)
}

/**
 * Puts the question into the time zone that the asker has chosen for their calendar. If none is
 * chosen, the browser's stays.
 */
export function inPlanningZone(question: OxaQuestion): OxaQuestion {
  const { platform, caller } = question
  const chosen = resolveUserTimezone(caller.user as ZoneUser, showAccount(platform, caller))
  // This is a copy, so `listMeetings` can still compare the chosen zone with the one in the
  // original question.
  return chosen ? { ...question, zone: chosen } : question
}

/**
 * Unfolds one session into its starts, with `from` included and `before` left out. A session
 * without a start gives none, and one that doesn't repeat gives at most one.
 */
function startsBetween(session: EventRecord, from: number, before: number): number[] {
  const { startMs: start, zone: timeZone, series } = readSchedule(session)
  const { frequency, recurrenceEndDate: lastDay, excludedDates: excludedDays } = series
  if (start === null) return []
  if (!series.recurringEvent || !isRecurrenceFrequency(frequency))
    return start >= from && start < before ? [start] : []
  const { atOrAfter } = createRecurrence({ start, timeZone, frequency, lastDay, excludedDays })
  const starts = []
  // `atOrAfter` may return the very moment it is given, so the search goes on a minute after each
  // hit; without that step the loop would find the same start forever. For a daily 09:00 meeting,
  // Monday's hit leads to a search from 09:01, which finds Tuesday's.
  for (let next = atOrAfter(from); next !== null && next < before; next = atOrAfter(next + 60_000))
    starts.push(next)
  return starts
}

/**
 * The days that a question is about: the first one, how many, and the answer's words for some
 * results and for none.
 */
function readSpan(words: string): [first: number, days: number, something: string, nothing: string] {
  // Tomorrow is tested first, so a message with both words is about tomorrow. Without either word
  // the span is today and the six days after it.
  if (/\btomorrow\b/i.test(words))
    return [1, 1, text('Here is what you have tomorrow:'), text('You have nothing scheduled tomorrow.')]
  if (/\btoday\b/i.test(words))
    return [
      0,
      1,
      text('Here is what you have for the rest of today:'),
      text('You have nothing scheduled for the rest of today.'),
    ]
  return [
    0,
    7,
    text('Here is what you have in the next seven days:'),
    text('You have nothing scheduled in the next seven days.'),
  ]
}

function listMeetings(asked: OxaQuestion): Answer {
  const question = inPlanningZone(asked)
  const { platform, caller, zone, writer } = question
  // The asker's own clock may show another time.
  const zoneName = zone === asked.zone ? '' : ` (${zone})`
  const [first, days, something, nothing] = readSpan(question.text)
  const midnight = (day: number) => readZonedInstant(`${dayIn(question, day)}T00:00`, zone)
  // Whoever is late for a meeting asks, too.
  const sinceMs = platform.clock.now() - 15 * MINUTE_MS
  // At 14:00, "today" runs from 13:45 to the next midnight. For "tomorrow" its own midnight is
  // later than that and wins. The end is read as a midnight on the zone's clock, not as 24 hours
  // later, so days with a clock change keep their true length.
  const [from, before] = [Math.max(sinceMs, midnight(first)), midnight(first + days)]
  const rule = ENTITY_RULES.get('scheduled-meeting')
  // The role is checked before any session is read, and a missing rule counts as a refusal.
  if (!rule || !mayByRole(rule, caller, 'view')) return { text: text('Your workspace role may not do this.') }
  const reach = reachOf(platform, rule, caller, 'view')
  // A completed session is dropped unless it repeats. `startsBetween` then tests each single start
  // against the range. Sorting has to follow the unfolding, because the starts of one series can
  // lie between those of other sessions.
  const lines = startingWithin({ from, before })
    .flatMap((time) => sessionsIn(platform).list({ ...reach, ...time, isClassic: null }))
    .filter(({ status }) => status !== 'draft' && status !== 'cancelled')
    .filter(({ status, recurringEvent }) => status !== 'completed' || recurringEvent === true)
    .flatMap((session) => startsBetween(session, from, before).map((start) => ({ session, start })))
    .toSorted((one, other) => one.start - other.start)
    .map(
      ({ session, start }) =>
        `[${plain(titleOf(session))}](/Dashboard?tab=schedule) · ${writer.when(start, zone)}${zoneName}`,
    )
  // This counts starts, not sessions, so a daily meeting can fill seven lines of a week. With 18
  // starts, 15 are listed and the last line says 3 more; up to 15, the count is zero or less and
  // that line is left out.
  const count = lines.length - MAX_MEETINGS
  const rest = count > 0 ? `\n\n${writer.say(text('…and {count} more.'), { count })}` : ''
  // The sentence for no results is returned as it is, because pages translate sentences without
  // values themselves. The heading is joined with the list, so it must go through `writer.say`
  // here.
  return {
    steps: [{ text: text('Checking your schedule') }],
    text:
      lines.length > 0
        ? `${writer.say(something)}\n\n${bullets(lines.slice(0, MAX_MEETINGS))}${rest}`
        : nothing,
  }
}

function listRecordings({ platform, caller, zone, writer }: OxaQuestion): Answer {
  const lines = platform.records
    .of(RECORDINGS)
    .list(
      // Recordings that are only a transcript don't count as recordings for a host.
      { ...recordingsInReach(platform, caller), recordingType: noneOf(['transcript_only']) },
      { orderBy: 'startedAt', descending: true, limit: MAX_RECENT },
    )
    .map(
      ({ id, name, startedAt }) =>
        `[${plain(name)}](/Dashboard/recordings/${id}) · ${writer.when(startedAt, zone)}`,
    )
  return {
    steps: [{ text: text('Looking through your recordings') }],
    text:
      lines.length > 0
        ? `${writer.say(text('Your most recent recordings:'))}\n\n${bullets(lines)}`
        : text("You don't have any recordings yet."),
  }
}

function describeLeads({ platform, caller, zone, writer }: OxaQuestion): Answer {
  const lines = listLatestLeads(platform, caller, MAX_RECENT).map(({ formData, createdAt }) => {
    const { name, email } = readLeadContact(formData)
    // A lead without a name is shown as a guest, and an empty email is filtered out so that no
    // separator is left dangling.
    return [`**${plain(name || writer.say(text('Guest')))}**`, plain(email), writer.when(createdAt, zone)]
      .filter(Boolean)
      .join(' · ')
  })
  return {
    steps: [{ text: text('Looking up your leads') }],
    text:
      lines.length > 0
        ? [
            writer.say(text('Your latest leads:')),
            bullets(lines),
            `[${writer.say(text('Open all leads'))}](/Dashboard?tab=leads)`,
          ].join('\n\n')
        : text("You don't have any leads yet."),
  }
}

/** What she looks up in the asker's workspace, with the asker's own rights. */
export const LOOK_UP_SKILLS: readonly Skill[] = [
  { words: /\brecordings\b/i, answer: listRecordings },
  { words: /\bleads?\b/i, answer: describeLeads },
  { words: /\b(meetings|my next (meeting|call)|calendar|my schedule)\b/i, answer: listMeetings },
]
