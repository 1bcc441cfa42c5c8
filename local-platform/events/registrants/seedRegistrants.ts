/*
 * Builds registrants from nothing but an index and the clock, so no value is random.
 * seedRegistrants stores one webinar ahead and one that is over, and gives both their people
 * through personAt and addRegistration. The event must be stored first, since each registration is
 * added to its record.
 */
import { DAY_MS, MINUTE_MS } from '@protocol/durations'
import type { Platform } from '../../platform'
import type { EventRecord } from '../eventRecords'
import { addRegistration } from '../registrations/register'
import { changeSession, statusFields, storeSession } from '../schedule/storeSession'

const FIRST_NAMES =
  'Amara Bruno Chiara Devon Elif Farid Greta Hugo Imani Jonas Keiko Luca Maya Nils Odile Priya Rafael Sofia Tomas Uma Viktor Wen Yara'.split(
    ' ',
  )
const LAST_NAMES =
  'Abara Berg Costa Dahl Eze Fontaine Gruber Haddad Ito Jensen Kowal Lindqvist Moreau Novak Okafor Pereira Quint Rossi Sato Tanaka Ueda Varga Weiss Yilmaz Zeller Marsh Oduya Brandt Silva'.split(
    ' ',
  )
const COMPANIES = ['Fernhill', 'Oakline', 'Tidewell', 'Marlow & Co', 'Brightfold']
const SOURCES = ['organic', 'newsletter', 'organic', 'cohost', undefined, 'tier1', 'organic']

/** The lists differ in length, so that no two of the first 667 people share a name. */
export function personAt(index: number) {
  // The index wraps around in each list separately. With 23 first and 29 last names, a pair
  // returns after 23 × 29 = 667 steps. A shared factor in the lengths would shorten that.
  const pick = <Entry>(list: readonly Entry[]) => list[index % list.length]
  const [firstName = '', lastName = ''] = [pick(FIRST_NAMES), pick(LAST_NAMES)]
  const email = `${firstName}.${lastName}@example.com`
  return { firstName, lastName, email, company: pick(COMPANIES), attributionType: pick(SOURCES) }
}

/** People who registered for an event that is over; two of three came, and stayed for part of its hour. */
export function addPastRegistrants(
  platform: Platform,
  event: EventRecord,
  startMs: number,
  count: number,
  first = 0,
) {
  const at = (ms: number) => new Date(ms).toISOString()
  for (let index = 0; index < count; index += 1) {
    // The last person registers 170 minutes before the start, and earlier ones at steps of 170
    // minutes before that. Steps of 7 through personAt keep names distinct, as 7 divides neither
    // 23 nor 29.
    const person = {
      ...personAt((first + index) * 7),
      registeredAt: at(startMs - (count - index) * 170 * MINUTE_MS),
    }
    // Minutes after the start. Joining falls in 0 to 6 and leaving in 22 to 57, or at 60 for odd
    // indexes, so a stay is never negative. Index 4 stays from 4 to 42, which is 2280 seconds.
    const [from, to] = [index % 7, index % 2 ? 60 : 22 + ((index * 5) % 36)]
    const attendance = {
      attendedLive: true,
      tookPart: index % 5 === 0,
      firstJoinedAt: at(startMs + from * MINUTE_MS),
      lastLeftAt: at(startMs + to * MINUTE_MS),
      totalDurationSeconds: (to - from) * 60,
    }
    if (index % 3 === 2) addRegistration(platform, event, { ...person, isNoShow: true }, 'no_show')
    else addRegistration(platform, event, { ...person, ...attendance }, 'attended')
  }
}

/** A coming webinar with a long list, and a past one with attendance. */
export function seedRegistrants(platform: Platform, hostId: string) {
  const nowMs = platform.clock.now()
  const at = (ms: number) => new Date(ms).toISOString()
  const addWebinar = (title: string, startMs: number, more: object) =>
    storeSession(
      platform,
      { ownerId: hostId, createdBy: hostId },
      {
        title,
        session_type: 'webinar',
        status: 'scheduled',
        scheduled_start: at(startMs),
        duration_minutes: 60,
        timezone: 'Europe/Berlin',
        require_registration: true,
        ...more,
      },
    )
  const hourMs = nowMs - (nowMs % (60 * MINUTE_MS))

  platform.records.transaction(() => {
    const coming = addWebinar('Scaling support without burnout', hourMs + 9 * DAY_MS, {
      approval_mode: 'manual',
      capacity_limit: 750,
    })
    // Keyed by index and spread last, so these replace the generated values. Person 590 keeps the
    // address made from the usual name.
    const unusual: Record<number, object> = { 600: { email: '' }, 590: { firstName: '=SUM(A1:A9)' } }
    // Keyed by the remainder of index / 40, so person 41 is pending like person 1. Remainders
    // without an entry become 'registered'.
    const statuses: Record<number, string> = {
      1: 'pending_approval',
      19: 'pending_approval',
      12: 'cancelled',
      7: 'rejected',
    }
    for (let index = 0; index < 620; index += 1) {
      const person = {
        ...personAt(index),
        registeredAt: at(nowMs - (620 - index) * 23 * MINUTE_MS),
        ...unusual[index],
      }
      addRegistration(platform, coming, person, statuses[index % 40] ?? 'registered')
    }

    const startMs = hourMs - 3 * DAY_MS
    // It is stored as scheduled like the other one, then changed to completed with its real times.
    const past = changeSession(
      platform,
      addWebinar('Pricing teardown live', startMs, {}),
      {},
      {
        ...statusFields('completed'),
        startedAt: at(startMs),
        endedAt: at(startMs + 60 * MINUTE_MS),
      },
    )
    // These 48 use indexes 0, 7 and so on up to 329, so they are also on the coming webinar's
    // list.
    addPastRegistrants(platform, past, startMs, 48)
  })
}
