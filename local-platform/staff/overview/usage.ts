import { DAY_MS } from '@protocol/durations'
import { numberOf } from '@protocol/fields'
import type { FeatureUsage } from '@protocol/staff'
import { PAYMENT_ACCOUNTS } from '../../commerce/account/paymentAccount'
import { sessionsIn, startingWithin, STILL_TO_COME } from '../../events/eventRecords'
import { registrationsIn } from '../../events/registrations/registration'
import { countInTurn, showInPieces } from '../../ground/inPieces'
import { type Condition, noneOf, within } from '../../ground/storage/conditions'
import type { RecordKind, Stored } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import { type EndedRun, RUNS } from '../../live/recap/runs'
import type { Platform } from '../../platform'
import { CALENDAR_LINKS } from '../../services/connections/calendar/calendarLinks'
import { CRM_LINKS } from '../../services/connections/crm/leadDelivery'
import { QUENTA_LINKS } from '../../services/connections/quenta/quentaLinks'
import { STREAMING_DESTINATIONS } from '../../services/streaming/destinations'
import { CLIPS } from '../../workspace/clips/clipRecords'
import { entityKind } from '../../workspace/entities/entityRules'
import { LEADS } from '../../workspace/leads/leads'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'

/** Each record of these kinds is one connection to an outside service. */
const INTEGRATIONS: readonly RecordKind<object>[] = [
  STREAMING_DESTINATIONS,
  CALENDAR_LINKS,
  CRM_LINKS,
  QUENTA_LINKS,
]

/** The start of the platform's day, which is that of UTC. */
export const startOfToday = ({ clock }: Platform): string => `${clock.isoNow().slice(0, 10)}T00:00:00.000Z`

/** The rooms in which a session runs. */
export const listLiveRooms = (platform: Platform) =>
  liveOf(platform)
    .rooms.all()
    .filter(({ state }) => state)

/** A studio room of these types was made for one broadcast. */
const BROADCASTS = ['webinar', 'live_stream', 'livestream', 'stream']

/** Counts the rooms in their owner's own list, including quick-launch rooms, whose links are permanent, too. */
export const countListedRooms = ({ records }: Platform, ownerId: string): Promise<number> =>
  countInTurn(records.of(ROOMS), {
    ownerId,
    anyOf: [{ isStudioRoom: noneOf([true]) }, { sessionType: noneOf(BROADCASTS) }],
  })

/**
 * How much the matching accounts have. These may be all accounts, so each kind is counted
 * separately.
 */
export async function countHoldings(platform: Platform, ownerId: string | Condition) {
  const { records } = platform
  const holdings = {
    // Rooms that were created for a single session aren't in the list of rooms.
    rooms: await countInTurn(records.of(ROOMS), { ownerId, isStudioRoom: noneOf([true]) }),
    scheduledSessions: 0,
    // Meetings without a recording keep their transcript as one, which the library doesn't list.
    recordings: await countInTurn(records.of(RECORDINGS), {
      ownerId,
      recordingType: noneOf(['transcript_only']),
    }),
    // The host's own list of leads holds both.
    leads:
      (await countInTurn(records.of(LEADS), { ownerId })) +
      (await countInTurn(registrationsIn(platform), { ownerId })),
    // Its place is there before its owner has finished at the payment service.
    integrations: await countInTurn(records.of(PAYMENT_ACCOUNTS), { ownerId, status: 'connected' }),
  }
  for (const starting of startingWithin({ from: platform.clock.now() }))
    holdings.scheduledSessions += await countInTurn(sessionsIn(platform), {
      ...STILL_TO_COME,
      ...starting,
      ownerId,
    })
  for (const kind of INTEGRATIONS) holdings.integrations += await countInTurn(records.of(kind), { ownerId })
  return holdings
}

/** A webinar is a part of the meeting around it, which already counts its minutes. */
function minutesOf({ records }: Platform, { roomId, startedAt, endedAt }: EndedRun): number {
  const around = { roomId, startedAt: within({ before: startedAt }), endedAt: within({ from: endedAt }) }
  return records.of(RUNS).count(around) > 0 ? 0 : (endedAt - startedAt) / 60_000
}

/** What an account has used in the last 30 days; features that it has not used are left out. */
export async function readFeatureUsage(platform: Platform, ownerId: string): Promise<FeatureUsage[]> {
  const createdAt = within({ from: platform.clock.isoIn(-30 * DAY_MS) })
  const today = startOfToday(platform)

  async function usageOf<T extends object>(
    feature: string,
    kind: RecordKind<T>,
    amountOf: (use: Stored<T>) => number = () => 1,
  ) {
    const all = await showInPieces(platform.records.of(kind), { ownerId, createdAt } as object, (use) => ({
      createdAt: use.createdAt,
      amount: amountOf(use),
    }))
    const uses = all.filter(({ amount }) => amount > 0)
    const total = (some: typeof uses) => Math.round(some.reduce((sum, { amount }) => sum + amount, 0))
    const daily_count = total(uses.filter((use) => use.createdAt >= today))
    return { feature, daily_count, monthly_count: total(uses), events: uses.length }
  }

  const forms = await usageOf('leads', LEADS)
  const seats = await usageOf('leads', entityKind('webinar-registration'))
  const leads = {
    feature: 'leads',
    daily_count: forms.daily_count + seats.daily_count,
    monthly_count: forms.monthly_count + seats.monthly_count,
    events: forms.events + seats.events,
  }
  return [
    await usageOf('live_minutes', RUNS, (run) => minutesOf(platform, run)),
    await usageOf('recording_minutes', RECORDINGS, ({ file }) => numberOf(file?.duration) / 60),
    await usageOf('clips', CLIPS),
    leads,
  ].filter(({ events }) => events > 0)
}
