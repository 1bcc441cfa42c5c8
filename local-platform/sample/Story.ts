import { MINUTE_MS } from '@protocol/durations'
import type { AnyRecord } from '@protocol/fields'
import { type EventRecord, sessionsIn } from '../events/eventRecords'
import { registrationsIn } from '../events/registrations/registration'
import { statusFields, storeSession } from '../events/schedule/storeSession'
import { RUNS } from '../live/recap/runs'
import { rewardActivity } from '../partners/rewards/grants'
import type { Platform } from '../platform'
import { keepSession } from '../workspace/history/savedSessions'
import { countPresetLaunch } from '../workspace/presets/presetsFamily'
import { ROOMS } from '../workspace/rooms/roomRecord'

/**
 * The school is in the time zone of this machine, so that its evenings are evenings for the person
 * who looks around.
 */
export const ZONE = Intl.DateTimeFormat().resolvedOptions().timeZone

interface Meeting {
  name: string
  roomId: string
  minutes: number
  /** Everybody who came; the first has opened the room. */
  people: readonly string[]
  messages?: number
  event?: EventRecord
}

/**
 * Creates the past of the sample workspace. Each chapter moves the clock to a time and does there
 * what people would have done. So all records have correct times, and lists and figures follow from
 * them.
 */
export class Story {
  readonly platform: Platform
  readonly ownerId: string
  readonly #nowMs: number

  constructor(platform: Platform, ownerId: string, nowMs: number) {
    this.platform = platform
    this.ownerId = ownerId
    this.#nowMs = nowMs
  }

  /**
   * Moves the platform's clock to a time on an earlier day, but never past the present. Returns the
   * time.
   */
  goTo(daysAgo: number, hour = 10, minute = 0): number {
    const { clock } = this.platform
    const moment = Math.min(this.atHour(-daysAgo, hour) + minute * MINUTE_MS, this.#nowMs - MINUTE_MS)
    clock.moveTo(moment - Date.now())
    return moment
  }

  /** An hour of a day, some days from now. */
  atHour(daysAhead: number, hour: number): number {
    const day = new Date(this.#nowMs)
    return day.setHours(24 * daysAhead + hour, 0, 0, 0)
  }

  /**
   * The hour of the weekly meeting, which is about to begin. Late in the evening it is the next
   * morning.
   */
  get nextMeetingHour(): number {
    const hour = new Date(this.#nowMs).getHours() + 2
    if (hour < 8) return 9
    return hour > 19 ? 24 + 9 : hour
  }

  /** Puts a session on the schedule. */
  plan(title: string, startMs: number, more: AnyRecord = {}): EventRecord {
    const planner = { ownerId: this.ownerId, createdBy: this.ownerId }
    return storeSession(this.platform, planner, {
      title,
      sessionType: 'meeting',
      scheduledStart: new Date(startMs).toISOString(),
      durationMinutes: 60,
      timezone: ZONE,
      hostName: 'June Ashby',
      hostTitle: 'Potter, Thistlemoor Clay',
      ...more,
    })
  }

  /** Holds a meeting now. It appears in the room's history, in the figures and in the rewards. */
  hold(meeting: Meeting) {
    return this.platform.records.transaction(() => this.#hold(meeting))
  }

  #hold({ name, roomId, minutes, people, messages = 0, event }: Meeting) {
    const { platform, ownerId } = this
    const { clock, events, records } = platform
    const startedAt = clock.now()
    const key = { ownerId, roomId, sessionId: records.nextId() }
    const endedAt = startedAt + minutes * MINUTE_MS
    events.announce('room.started', ownerId, { roomId, sessionId: key.sessionId })
    for (const person of people)
      events.announce('participant.joined', ownerId, { roomId, participantId: person, name: person })
    keepSession(platform, key, {
      name,
      startedAt,
      lastSeenAt: endedAt,
      participants: people.map((person) => ({ name: person, email: '', uid: person })),
      isSaved: true,
      eventId: event?.id ?? null,
    })
    records.of(RUNS).create({
      ownerId,
      roomId,
      sessionIds: [key.sessionId],
      startedAt,
      endedAt,
      endedByUserId: ownerId,
      audience: people.length,
      chatMessages: messages,
    })
    if (event) {
      const times = { startedAt: new Date(startedAt).toISOString(), endedAt: new Date(endedAt).toISOString() }
      sessionsIn(platform).update(event.id, { ...statusFields('completed'), ...times })
    }
    events.announce('room.ended', ownerId, { roomId, sessionId: key.sessionId })
    countPresetLaunch(platform, records.of(ROOMS).need(roomId).defaultTemplateId)
    rewardActivity(platform, ownerId, 'host', key.sessionId)
    const invited = event ? registrationsIn(platform).count({ webinarId: event.id, attendedLive: true }) : 0
    for (let person = 0; person < invited; person += 1)
      rewardActivity(platform, ownerId, 'invite', key.sessionId)
    return { ...key, startedAt }
  }

  roomId(name: string): string {
    return this.platform.records.of(ROOMS).find({ ownerId: this.ownerId, name })?.id ?? ''
  }

  /** Stores a drawn picture and returns its address. */
  async picture(name: string, svg: string): Promise<string> {
    const { files } = this.platform
    return files.urlOf(await files.save(`${name}.svg`, svg, this.ownerId))
  }
}
