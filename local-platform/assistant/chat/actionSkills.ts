/*
 * Turns English requests for a room or a meeting into proposals, and carries them out once
 * confirmed. A skill's pattern picks the function that reads the request; it answers with a
 * question or refusal, or with a proposal made of a card to show and a deed to keep. Proposing
 * changes nothing. After the go-ahead, `carryOut` gets only the deed, so everything that it needs
 * has to be in there.
 */
import { cutText } from '@protocol/fields'
import { hasTeamPermission } from '@protocol/teamRoles'
import { text } from '@/lib/language/text'
import { readZonedInstant } from '@/lib/time/wallClock'
import type { Caller } from '../../accounts/users/callers'
import { announceSession } from '../../events/schedule/sessionRoutes'
import { storeSession } from '../../events/schedule/storeSession'
import { forbidden } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { mayByRole } from '../../workspace/entities/entityReach'
import { ENTITY_RULES } from '../../workspace/entities/entityRules'
import { needFreeName, proposePermalink } from '../../workspace/rooms/readRoomChanges'
import { addRoom, needPermission } from '../../workspace/rooms/roomAccess'
import { type Answer, type Deed, plain, type OxaQuestion, type Skill } from './conversations'
import { dayIn, inPlanningZone } from './lookUpSkills'
import type { Writer } from './writer'

/**
 * The order matters: a name's index is compared with `getUTCDay`, where Sunday is 0.
 */
const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
const DEFAULT_MINUTES = 30
const LONGEST_MINUTES = 24 * 60
const LONGEST_TITLE = 100
const ASK_FOR_GO_AHEAD = text('Here is what I would do. Shall I go ahead?')

/**
 * Strips quotes and spaces at both ends, and closing punctuation, so “Lab”! becomes Lab. Words
 * made of nothing else leave an empty name, which callers treat as none given.
 */
const nameOf = (words = '') => cutText(words.replace(/^["“'\s]+|["”'.!?\s]+$/g, ''), LONGEST_TITLE)

/** In how many days "today", "tomorrow" or a weekday is; null when the words name no day. */
function readDays(question: OxaQuestion): number | null {
  const words = question.text.toLowerCase()
  // "Day after tomorrow" contains "tomorrow", so it has to be told apart here.
  if (/\btomorrow\b/.test(words)) return /\bday after tomorrow\b/.test(words) ? 2 : 1
  if (/\btoday\b/.test(words)) return 0
  const weekday = WEEKDAYS.findIndex((name) => words.includes(name))
  // On a Wednesday (3), "monday" (1) gives (1 - 3 + 7) % 7 = 5 days. Today's own weekday gives 0,
  // which becomes 7: it means next week. The date is parsed as UTC, hence `getUTCDay`.
  return weekday < 0 ? null : (weekday - new Date(dayIn(question, 0)).getUTCDay() + 7) % 7 || 7
}

/** "10am", "at 14:30" or "noon" as HH:MM; null for anything that a clock does not show. */
function readClock(words: string): string | null {
  if (/\bnoon\b/i.test(words)) return '12:00'
  // After "at", a bare hour is enough. Elsewhere it needs am or pm, or else the 30 of "30-minute"
  // would pass for a time.
  const [, hour, minute = '00', half] =
    /\bat (\d{1,2})(?::([0-5]\d))? ?([ap])?\.?m?\b/i.exec(words) ??
    /\b(\d{1,2})(?::([0-5]\d))? ?([ap])\.?m\b/i.exec(words) ??
    []
  if (!hour || Number(hour) > (half ? 12 : 23)) return null
  // The remainder turns 12 into 0 before the afternoon adds its 12 hours: 12am becomes 00, 12pm
  // stays 12, and 2:30pm becomes 14:30.
  const hourOfHalf = half ? Number(hour) % 12 : Number(hour)
  const hours = half?.toLowerCase() === 'p' ? hourOfHalf + 12 : hourOfHalf
  return `${String(hours).padStart(2, '0')}:${minute}`
}

function readMinutes(words: string): number {
  // "An hour" counts as one. The look-behind skips "half an hour", which then finds no number and
  // gets the default of 30 minutes.
  const [, count = '', unit = ''] = /\b(\d{1,4}(?:\.5)?|(?<!half )an)[- ]?(min|hour)/i.exec(words) ?? []
  const units = /an/i.test(count) ? 1 : Number(count)
  // "1.5 hours" gives 90. A count of zero falls back to the default too, and nothing exceeds a
  // day.
  return Math.min(LONGEST_MINUTES, units * (/hour/i.test(unit) ? 60 : 1) || DEFAULT_MINUTES)
}

/**
 * Finds requests to schedule a webinar or live stream. A call about a webinar is no such request.
 */
const OTHER_KIND =
  /\b(?:schedule|book|set up) (?:(?!(?:about|called|for|named|on|with) )[\w-]+ ){0,4}?(?:webinar|live ?stream)\b/i

function proposeMeeting(asked: OxaQuestion): Answer {
  // From here on, days and clock times are read in the zone used for planning, which may differ
  // from the asker's own.
  const question = inPlanningZone(asked)
  const { text: words, zone, meeting, platform, writer } = question
  if (OTHER_KIND.test(words))
    return {
      text: text(
        'I schedule meetings only. You plan webinars and live streams in [your schedule](/Dashboard?tab=schedule).',
      ),
    }
  const [days, clock] = [readDays(question), readClock(words)]
  if (days === null || !clock)
    return { text: text('When should it be? Try “Schedule a 30-minute call tomorrow at 10am”.') }
  const startMs = readZonedInstant(`${dayIn(question, days)}T${clock}`, zone)
  // "Today at 9am" asked at ten o'clock ends here, as it isn't moved to the next day.
  if (startMs <= platform.clock.now())
    return { text: text('That time has already passed. Pick a later one?') }
  // Quoted words win. Otherwise the name runs from "called", "named" or "about" up to the first
  // words of time or length, so "called Roadmap for 2 hours" gives Roadmap.
  const named = nameOf(
    /["“](.+?)["”]/.exec(words)?.[1] ??
      /\b(?:called|named|about) (.+?)(?= (?:(?:the )?day after|today|tomorrow|next (?:week|\w+day)|on|at)\b| for (?:an|[\d.]+)[- ](?:min|hour)|$)/i.exec(
        words,
      )?.[1],
  )
  const guests = nameOf(
    /\bwith (.+?)(?= (?:(?:the )?day after|today|tomorrow|next|on|at|for)\b|$)/i.exec(words)?.[1],
  )
  // Only the whole word counts, so "a meeting called Budget" remains a meeting.
  const [kind, kindWithGuests] = /\bcall\b/i.test(words)
    ? [text('Call'), text('Call with {guests}')]
    : [text('Meeting'), text('Meeting with {guests}')]
  // In a chat about a meeting, a title that isn't given refers to that meeting.
  const titleAlone = meeting
    ? writer.say(text('Follow-up: {title}'), { title: meeting.title })
    : writer.say(kind)
  const title = named || (guests ? writer.say(kindWithGuests, { guests }) : titleAlone)
  const minutes = readMinutes(words)
  // The deed holds the exact instant, not the words, so "tomorrow" keeps its meaning if the
  // go-ahead comes a day later.
  return {
    text: ASK_FOR_GO_AHEAD,
    proposal: {
      deed: { kind: 'schedule', title, startMs, minutes, zone },
      card: {
        title: text('Schedule “{title}”'),
        titleVars: { title },
        lines: [
          `${writer.when(startMs, zone)} (${zone})`,
          { text: text('{count} min'), vars: { count: minutes } },
          // People who name guests expect them to be invited.
          ...(guests ? [text('Nobody is invited yet. Add guests in your schedule afterwards.')] : []),
        ],
      },
    },
  }
}

function proposeRoom({ caller }: OxaQuestion, groups: { name?: string }): Answer {
  // A member is judged by their place in the team, anybody else by their own role. This only
  // spares them a useless card; `carryOut` checks again.
  if (!hasTeamPermission(caller.member ?? caller.role, 'rooms.create'))
    return { text: text('Your workspace role may not do this.') }
  const name = nameOf(groups.name)
  if (!name) return { text: text('What should it be called? Try “Create a room called Weekly Standup”.') }
  const card = { title: text('Create the room “{name}”'), titleVars: { name } }
  return { text: ASK_FOR_GO_AHEAD, proposal: { deed: { kind: 'create-room', name }, card } }
}

/** What she offers to do. Nothing happens before the go-ahead. */
export const ACTION_SKILLS: readonly Skill[] = [
  {
    words: /\b(?:create|make|add) (?:a |an? new |new )?room\b(?: (?:called|named) (?<name>.+))?/i,
    answer: proposeRoom,
  },
  { words: /\b(?:schedule|book|set up) (?:an?|the)\b|^(?:please )?schedule\b/i, answer: proposeMeeting },
]

/**
 * Carries out a confirmed action with the caller's current rights. If something prevents it, a
 * refusal is thrown.
 */
export function carryOut(platform: Platform, caller: Caller, deed: Deed, { say, when }: Writer): Answer {
  // The new record belongs to the owner of the workspace, who may be somebody other than the
  // caller.
  const { accountId: ownerId, user } = caller
  if (deed.kind === 'create-room') {
    // Rights may have changed since the proposal, and the name may have been taken, so both are
    // checked now, before anything is stored.
    needPermission(caller, 'rooms.create')
    const name = needFreeName(platform, ownerId, deed.name)
    addRoom(platform, caller, { name, roomPermalink: proposePermalink(platform, name, ownerId) })
    return {
      text: say(text("**{name}** is ready. You'll find it in [your rooms](/Dashboard?tab=rooms)."), {
        name: plain(name),
      }),
      steps: [{ text: text('Created the room') }],
    }
  }
  // Scheduling here follows the same role rule as other changes to scheduled meetings. Without
  // such a rule, nobody may do it.
  const rule = ENTITY_RULES.get('scheduled-meeting')
  if (!rule || !mayByRole(rule, caller, 'change')) throw forbidden('Your workspace role may not do this.')
  const { title, startMs, minutes, zone } = deed
  // The start is stored in UTC with its zone beside it: 14:30 in Lima is kept as 19:30 and can
  // still be shown as local time.
  const fields = {
    title,
    sessionType: 'meeting',
    scheduledStart: new Date(startMs).toISOString(),
    durationMinutes: minutes,
    timezone: zone,
    hostName: user.name,
    hostEmail: user.email,
  }
  // The session is stored first, as an argument of the call. If storing throws, nothing is
  // announced.
  announceSession(
    platform,
    null,
    storeSession(platform, { ownerId, createdBy: user.id }, fields, { needsRoom: true }),
  )
  return {
    text: say(text('**{title}** is on [your schedule](/Dashboard?tab=schedule) for {when} ({zone}).'), {
      title: plain(title),
      when: when(startMs, zone),
      zone,
    }),
    steps: [{ text: text('Scheduled the meeting') }],
  }
}
