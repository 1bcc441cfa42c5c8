/*
 * Renders the marks that sum up one saved session: a line of facts, a row of badges and a stack of
 * initials. The session is a loose server record in which any field may be missing, so values pass
 * through the field readers before use. A fact without words and a badge whose condition fails are
 * left out. The people fact and the avatars both count with `countParticipants`, which keeps their
 * figures in agreement.
 */
import {
  ArrowRightLeft,
  Calendar,
  Clock,
  Eye,
  FileText,
  Layers,
  type LucideIcon,
  MessageCircleQuestion,
  Sparkles,
  Timer,
  Users,
  Video,
} from 'lucide-react'
import { type AnyRecord, isRecord, listOf, numberOf, numberOrNull, textOf } from '@protocol/fields'
import { Badge } from '@/components/ui/Badge'
import { initialsOf } from '@/lib/initials'
import { type Translate, useTranslation } from '@/lib/language/translate'
import type { MeetingHistorySession } from './historyRequests'
import { formatRelativeDay, formatSessionDate, formatSessionLength, formatSessionTime } from './sessionLabels'

/**
 * Limits the avatars that are drawn and is also the base of their stacking order.
 */
const MAX_AVATARS = 5

interface OfSession {
  session: MeetingHistorySession
}

/**
 * Empty `words` remove the whole fact from the line, its `hint` included.
 */
interface Fact {
  words: string
  hint?: string
}

/**
 * Entries that are not records are dropped, so a malformed list gives fewer people instead of an
 * error.
 */
export const participantsOf = ({ participants }: MeetingHistorySession) =>
  listOf(participants).filter(isRecord)

/** Of a very large meeting, only the first are listed by name. */
export const countParticipants = (session: MeetingHistorySession): number =>
  Math.max(participantsOf(session).length, numberOf(session.participantCount))

/**
 * An empty name counts as missing, so the email is tried next, and then the general word.
 */
export const participantNameOf = ({ name, email }: AnyRecord, t: Translate): string =>
  textOf(name) || textOf(email) || t('Participant')

/**
 * Puts the people who came against those who registered. With 2 participants, 2 registered and 1
 * attended, the words are "1 / 2 registered", and the hint spells out all three figures.
 */
function describePeople(session: MeetingHistorySession, t: Translate): Fact {
  const count = countParticipants(session)
  const registered = numberOrNull(session.registrantCount)
  const people = count === 1 ? t('1 participant') : t('{count} participants', { count })
  // Without a registration figure there is nothing to compare with, so the bare count is shown, or
  // no fact at all when it is 0.
  if (registered === null) return { words: count > 0 ? String(count) : '', hint: people }
  // When attendance was not recorded, everybody counted is taken to have attended: 5 participants
  // of 8 registered read "5 / 8 registered".
  const attended = numberOrNull(session.attendedCount) ?? count
  const ofRegistered = t('/ {count} registered', { count: registered })
  const attendance = t('{registered} registered, {attended} attended', { registered, attended })
  // With no participants known, the minimum below would be 0 and hide a recorded attendance. 4
  // attended of 6 therefore read "4 / 6 registered" from here.
  if (count === 0) return { words: `${attended} ${ofRegistered}`, hint: attendance }
  // The host takes part without registering, so participants may outnumber the registered.
  const came = Math.min(count, attended)
  // The short form needs all three figures to agree: 3, 3 and 3 read "3". With a host beside 2
  // registered guests, `came` is 2 but `count` is 3, which reads "2 / 2 registered".
  return {
    words: came === count && count === registered ? String(count) : `${came} ${ofRegistered}`,
    hint: `${people} · ${attendance}`,
  }
}

/**
 * When nothing was asked the words are empty and the fact disappears; 3 answered of 5 read "3 / 5
 * Q&A".
 */
function describeQuestions(session: MeetingHistorySession, t: Translate): Fact {
  const [asked, answered] = [numberOf(session.questionsAsked), numberOf(session.questionsAnswered)]
  return {
    words: asked > 0 ? `${answered} ${t('/ {count} Q&A', { count: asked })}` : '',
    hint: t('Questions answered: {answered} of {asked}', { answered, asked }),
  }
}

/** When a meeting was held, for how long, and with how many people and questions. */
export function MeetingFacts({ session }: OfSession) {
  const t = useTranslation()
  // Empty when the date cannot be read, and then no brackets are added after it.
  const relativeDay = formatRelativeDay(session.startDate, t)
  const facts: [LucideIcon, Fact][] = [
    [Calendar, { words: formatSessionDate(session.startDate) + (relativeDay && ` (${relativeDay})`) }],
    [Clock, { words: formatSessionTime(session, t) }],
    [Timer, { words: formatSessionLength(session) }],
    [Users, describePeople(session, t)],
    [MessageCircleQuestion, describeQuestions(session, t)],
  ]
  // The facts keep their positions even when one is skipped, which is why the index can serve as
  // the key.
  return (
    <span className="flex flex-wrap gap-x-4 gap-y-1 text-xs text-muted-foreground tabular-nums">
      {facts.map(
        ([Icon, { words, hint }], index) =>
          words && (
            <span key={index} title={hint} className="flex items-center gap-1.5">
              <Icon aria-hidden className="size-3.5 shrink-0" />
              {words}
            </span>
          ),
      )}
    </span>
  )
}

/** Badges for what was kept of a meeting, and for why somebody else's is shown. */
export function MeetingBadges({ session }: OfSession) {
  const t = useTranslation()
  const { hasReplay, recordingProcessing } = session
  const [parts, outcome] = [numberOf(session.recordingCount), textOf(session.handoffOutcome)]
  // True when there are words but no trace of a recording: no replay, none in processing and no
  // parts. It also holds back the ordinary transcript badge below, which would otherwise repeat
  // the same word.
  const isWordsOnly = Boolean(session.hasNotetakerContent && !hasReplay && !recordingProcessing && !parts)
  const badge = (Icon: LucideIcon, words: string, hint?: string) => (
    <Badge variant="outline" title={hint}>
      <Icon aria-hidden />
      {words}
    </Badge>
  )
  // A replay wins over processing, so the two recording badges never stand together. `Boolean`
  // keeps raw field values such as 0 from being rendered as text. With no badge at all,
  // `empty:hidden` takes the wrapper out of the layout.
  return (
    <span className="flex flex-wrap gap-1.5 empty:hidden">
      {session.viewerRole === 'team_admin' &&
        badge(
          Eye,
          t('Team admin · View only'),
          t(
            'This meeting belongs to the workspace owner. As a team admin you can see its details and watch or download its recording.',
          ),
        )}
      {outcome && badge(ArrowRightLeft, `${t('Handoff')} · ${t(outcome)}`)}
      {isWordsOnly && badge(FileText, t('Transcript'), t('Transcript-only session'))}
      {Boolean(hasReplay) && (
        <Badge variant="success">
          <Video aria-hidden />
          {t('Recording')}
        </Badge>
      )}
      {Boolean(recordingProcessing && !hasReplay) && (
        <Badge variant="warning" title={t('Recording is uploading + finalizing — refresh in a minute')}>
          <Video aria-hidden className="motion-safe:animate-pulse" />
          {t('Recording processing')}
        </Badge>
      )}
      {Boolean(session.hasTranscript && !isWordsOnly) && badge(FileText, t('Transcript'))}
      {Boolean(session.hasAINotes) && badge(Sparkles, t('Summary'))}
      {parts > 1 && badge(Layers, t('{count} parts', { count: parts }))}
    </span>
  )
}

/** Somebody's initials, in the color of their place in the list. */
export function ParticipantAvatar({ name, index }: { name: string; index: number }) {
  // Steps of 67 degrees keep neighbours apart in hue: places 0 to 4 give 200, 267, 334, 41 and
  // 108. The falling `zIndex` lays each avatar over the one after it.
  return (
    <span
      aria-hidden
      title={name}
      className="grid size-7 shrink-0 place-items-center rounded-full text-[10px] font-semibold text-white ring-2 ring-card"
      style={{ background: `hsl(${(index * 67 + 200) % 360} 60% 31%)`, zIndex: MAX_AVATARS - index }}
    >
      {initialsOf(name)}
    </span>
  )
}

export function ParticipantAvatars({ session }: OfSession) {
  const t = useTranslation()
  const people = participantsOf(session)
  // The rest is reckoned from the full count and not from the names listed: 300 names in a meeting
  // of 501 give five avatars and "+496".
  const count = countParticipants(session)
  return (
    <span className="isolate flex items-center -space-x-0.5 empty:hidden">
      {people.slice(0, MAX_AVATARS).map((person, index) => (
        <ParticipantAvatar key={index} name={participantNameOf(person, t)} index={index} />
      ))}
      {count > MAX_AVATARS && (
        <span className="pl-2.5 text-xs text-muted-foreground tabular-nums">+{count - MAX_AVATARS}</span>
      )}
    </span>
  )
}
