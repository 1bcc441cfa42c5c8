import { DAY_MS, HOUR_MS, MINUTE_MS } from '@protocol/durations'
import { listOf, textOf } from '@protocol/fields'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { mayText } from '../../accounts/invites/mailLimits'
import { within } from '../../ground/storage/conditions'
import { hasLostItsHosts } from '../../live/doors/isSwitchedOff'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { type EventRecord, sessionsIn } from '../eventRecords'
import { nextStartOf, readMailSettings, titleOf } from '../eventSettings'
import { findEventState } from '../publicEvent'
import { personalLinkOf } from '../registrations/personalLinks'
import { hasSeat, registrationsIn, type StoredRegistration } from '../registrations/registration'
import { findSignedUpNumber } from '../visitors/textUpdateRoutes'
import { sendLateMails } from './deliver'
import { mailRegistrant, sendRounds } from './registrantMails'
import { type ReminderOutcome, reportReminders } from './reportReminders'

/**
 * The most texts per phone number for one event. Some people share a phone, but anybody can
 * register made-up guests with a stranger's number.
 */
const MAX_TEXTS_PER_NUMBER = 5

/** How many people are mailed before other requests get their turn. */
const PEOPLE_IN_A_TURN = 20

interface TimedMail {
  /**
   * Stored in the registration, in the same transaction as the mail, so that each person gets it
   * once.
   */
  mark: string
  seatedBefore?: number
  send: (registration: StoredRegistration) => void
  onEnd?: () => void
}

/**
 * Sends this mail to people with a seat who haven't got it, some at a time. After a crash, the next
 * check continues with the others.
 */
function mailRecipients(platform: Platform, session: EventRecord, mail: TimedMail, before?: string) {
  const { mark, seatedBefore = Infinity, send, onEnd } = mail
  // It may have been called off since the last turn.
  if (sessionsIn(platform).get(session.id)?.status === 'cancelled') return
  const registrations = registrationsIn(platform)
  const people = registrations.list(
    { webinarId: session.id, id: within({ before }) },
    { descending: true, limit: PEOPLE_IN_A_TURN },
  )
  platform.records.transaction(() => {
    for (const one of people) {
      const { id, timedMails = [], seatedAt, registeredAt } = one
      if (!hasSeat(one) || timedMails.includes(mark) || Date.parse(seatedAt ?? registeredAt) >= seatedBefore)
        continue
      send(registrations.update(id, { timedMails: [...timedMails.slice(-5), mark] }))
    }
  })
  if (people.length < PEOPLE_IN_A_TURN) onEnd?.()
  else platform.clock.after(1, () => mailRecipients(platform, session, mail, people.at(-1)?.id))
}

const stateOf = (platform: Platform, { id }: EventRecord) =>
  computeEventPageState(findEventState(platform, id), platform.clock.now())

function remind(platform: Platform, session: EventRecord) {
  const now = platform.clock.now()
  const start = nextStartOf(session, now) ?? 0
  if (start <= now || start > now + DAY_MS) return
  // It already counts as live while its host prepares it in the room.
  if (!['published', 'live'].includes(stateOf(platform, session).lifecycle)) return
  // Guests would find the room turned off. The reminder follows once its host's account is open again.
  const room = findRoomRecord(platform, textOf(session.roomId))
  if (room && hasLostItsHosts(platform, room)) return
  const settings = readMailSettings(session)
  const isLastHour = start - now <= HOUR_MS
  const [kind, leadMs, isOn] = isLastHour
    ? (['hourBefore', HOUR_MS, settings.remindsHourBefore] as const)
    : (['dayBefore', DAY_MS, settings.remindsDayBefore] as const)
  const outcomes: ReminderOutcome[] = []
  const textsTo = new Map<string, number>()
  mailRecipients(platform, session, {
    mark: `${kind}:${start}`,
    // People who got their seat after the reminder's time have just got a mail about it.
    seatedBefore: start - leadMs - MINUTE_MS,
    send(registration) {
      if (registration.type === 'replay') return
      if (isOn) outcomes.push([registration, mailRegistrant(platform, registration, kind)])
      if (!isLastHour) return
      const phone = registration.smsConsent?.phone ?? findSignedUpNumber(platform, registration.phone)
      const count = textsTo.get(phone) ?? 0
      if (!phone || count >= MAX_TEXTS_PER_NUMBER || !mayText(platform, session.ownerId, phone)) return
      textsTo.set(phone, count + 1)
      const text = `“${titleOf(session)}” starts within the hour: ${personalLinkOf(platform, registration)} Reply STOP to opt out.`
      platform.outbox.send({ channel: 'sms', to: phone, text })
    },
    onEnd: () => reportReminders(platform, session, outcomes),
  })
}

function announceReplay(platform: Platform, session: EventRecord) {
  const wasHeld = listOf(session.runStarts).length > 0
  if (!wasHeld || !readMailSettings(session).sendsReplay || !stateOf(platform, session).can_watch_replay)
    return
  mailRecipients(platform, session, {
    mark: 'replay',
    send: (registration) => void mailRegistrant(platform, registration, 'replay'),
  })
}

/** Sends reminders and replay mails when they are due, looking once a minute and when a recording is ready. */
export function sendTimedMails(platform: Platform) {
  const { clock, events } = platform
  const sessions = sessionsIn(platform)
  /** Some in each turn: all hosts together may have planned more than can be read in a moment. */
  const forAll = ([ids = [], ...rest]: readonly string[][], act: typeof remind) => {
    for (const session of sessions.getAll(ids)) act(platform, session)
    if (rest.length > 0) clock.after(1, () => forAll(rest, act))
  }
  const announceReplays = () => {
    const replayStatus = 'ready'
    const weekAgo = clock.isoIn(-7 * DAY_MS)
    forAll(sessions.listPieces({ endedAt: within({ from: weekAgo }), replayStatus }), announceReplay)
    // A series is over with its last date, also where that was not held.
    forAll(
      sessions.listPieces({ endedAt: within({ before: weekAgo }), replayStatus, recurringEvent: true }),
      (_, series) => nextStartOf(series, Date.parse(weekAgo)) !== null && announceReplay(platform, series),
    )
  }
  let callOff = () => {}
  const arrange = () => {
    callOff()
    callOff = clock.after(MINUTE_MS, () => {
      arrange()
      const soon = sessions.listPieces({
        scheduledStart: within({ from: clock.isoNow(), before: clock.isoIn(DAY_MS) }),
      })
      forAll([...soon, ...sessions.listPieces({ recurringEvent: true })], remind)
      announceReplays()
    })
  }
  arrange()
  sendLateMails(platform)
  sendRounds(platform)
  events.on('recording.completed', announceReplays)
  events.on('platform.reset', arrange)
}
