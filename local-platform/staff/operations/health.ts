/*
 * Judges whether this installation works, and gathers the figures behind that judgement.
 * readHealth counts the recent failures first, hands that count to runChecks, and then takes the
 * worst status among the checks as the status of the whole. Figures of the process, the machine
 * and the database are read afresh on each call, while the deploy was read once at start.
 * listFailedRecordings stands apart and names the recordings behind the failure counts.
 */
import { freemem, loadavg, totalmem } from 'node:os'
import { DAY_MS } from '@protocol/durations'
import type { FailedRecording, HealthCheck, SystemHealth } from '@protocol/staffOperations'
import { text } from '@/lib/language/text'
import { USERS } from '../../accounts/users/users'
import { within } from '../../ground/storage/conditions'
import { DATABASE_FILE } from '../../ground/storage/database'
import { PAYOUTS } from '../../partners/ledger/payouts'
import type { Platform } from '../../platform'
import { findBrowser, NO_BROWSER_MESSAGE } from '../../services/recorder/capture/findBrowser'
import { countedNameOf } from '../../workspace/recordings/recordingAccess'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { listLiveRooms } from '../overview/usage'
import { RUNNING_DEPLOY } from './deploy'

const MB = 2 ** 20
const LOW_DISK_MB = 1024
const FULL_DISK_MB = 100
/**
 * The order decides the overall status, because readHealth takes the first of these words that
 * some check has. They must equal the statuses that the checks return.
 */
const WORST_FIRST = [text('critical'), text('degraded'), text('healthy')]

type Finding = Pick<HealthCheck, 'status' | 'detail'>

const healthy = (detail: string): Finding => ({ status: 'healthy', detail })
const degraded = (detail: string): Finding => ({ status: 'degraded', detail })
/**
 * toFixed gives a string, so it is turned back into a number: 1.26 with one digit becomes 1.3.
 */
const rounded = (value: number, digits = 0) => Number(value.toFixed(digits))

function checkDisk({ files }: Platform): Finding {
  const freeMb = files.freeBytes() / MB
  // The lower limit has to be tested first, or a nearly full disk would pass as merely degraded.
  // With 50 MB free the result is critical, with 500 MB degraded, and with exactly 1024 MB
  // healthy.
  if (freeMb < FULL_DISK_MB)
    return { status: 'critical', detail: text('The disk is nearly full: saving will fail.') }
  return freeMb < LOW_DISK_MB
    ? degraded(text('Less than 1 GB is free.'))
    : healthy(text('More than 1 GB is free.'))
}

/**
 * The failure count is passed in, so that this check and the figure under signals cannot disagree.
 * Of the four checks, only the disk can be critical; the others go no further than degraded.
 */
function runChecks(platform: Platform, failedToday: number): HealthCheck[] {
  const recorder = findBrowser()
    ? healthy(text('Chromium is there to capture rooms.'))
    : degraded(NO_BROWSER_MESSAGE)
  const recordings =
    failedToday > 0
      ? degraded(text('A recording failed in the last 24 hours.'))
      : healthy(text('No recording failed in the last 24 hours.'))
  const payouts = platform.records.of(PAYOUTS).find({ status: 'reconciliation_required' })
    ? degraded(text('The payment service has not confirmed a payout.'))
    : healthy(text('No payout is unconfirmed.'))
  return [
    { id: 'disk', label: text('Disk space'), ...checkDisk(platform) },
    { id: 'recorder', label: text('Recorder'), ...recorder },
    { id: 'recordings', label: text('Recordings'), ...recordings },
    { id: 'payouts', label: text('Payouts'), ...payouts },
  ]
}

function readMachine(): Pick<SystemHealth, 'process' | 'system'> {
  const { rss, heapUsed, heapTotal } = process.memoryUsage()
  const [free, total] = [freemem(), totalmem()]
  // Windows keeps no load average, and returns zeros.
  const [loadAvg1, loadAvg5, loadAvg15] =
    process.platform === 'win32' ? [] : loadavg().map((load) => rounded(load, 2))
  const memory = { freeMemMb: rounded(free / MB), totalMemMb: rounded(total / MB) }
  // Used memory is what is not free, as a whole percentage: 4 GB free of 16 GB gives 75.
  return {
    process: {
      memoryRssMb: rounded(rss / MB),
      heapUsedMb: rounded(heapUsed / MB),
      heapTotalMb: rounded(heapTotal / MB),
    },
    system: { ...memory, memUsedPercent: rounded(100 - (100 * free) / total), loadAvg1, loadAvg5, loadAvg15 },
  }
}

/**
 * Parts that are zero are left out: 86,700 seconds are 1445 minutes, which make 1d, 0h and 5m,
 * shown as "1d 5m". Testing for a leading zero is enough, because the numbers are not padded and
 * "10h" starts with 1. Below one minute the result is an empty string.
 */
function describeUptime(seconds: number): string {
  const minutes = Math.floor(seconds / 60)
  const parts = [`${Math.floor(minutes / 1440)}d`, `${Math.floor(minutes / 60) % 24}h`, `${minutes % 60}m`]
  return parts.filter((part) => !part.startsWith('0')).join(' ')
}

/**
 * The state of this process and its machine. There is one database file and no second server, so
 * figures about these are missing.
 */
export function readHealth(platform: Platform): SystemHealth {
  const { records, clock, sockets } = platform
  const recordings = records.of(RECORDINGS)
  const lastDay = within({ from: clock.isoIn(-DAY_MS) })
  // One of the two times within the last 24 hours is enough. A long recording that started earlier
  // but stopped today counts, and so does one that has a start and no stop.
  const failedRecordings24h = recordings.count({
    status: 'failed',
    anyOf: [{ stoppedAt: lastDay }, { startedAt: lastDay }],
  })
  const checks = runChecks(platform, failedRecordings24h)
  const { usedBytes, fileBytes, kinds } = records.measure()
  return {
    status: WORST_FIRST.find((status) => checks.some((check) => check.status === status)),
    checkedAt: clock.isoNow(),
    uptimeSeconds: Math.floor(process.uptime()),
    uptimeHuman: describeUptime(process.uptime()),
    signals: {
      liveRooms: listLiveRooms(platform).length,
      failedRecordings: recordings.count({ status: 'failed' }),
      failedRecordings24h,
      processingRecordings: recordings.count({ status: 'processing' }),
    },
    checks,
    deploy: RUNNING_DEPLOY,
    ...readMachine(),
    database: {
      name: DATABASE_FILE,
      dbStats: { dataSizeMb: rounded(usedBytes / MB, 1), storageSizeMb: rounded(fileBytes / MB, 1) },
      collectionCount: kinds,
    },
    realtime: { adapterEnabled: false, connectedSockets: sockets.engine.clientsCount, redisRequired: false },
  }
}

/** The newest recordings that failed. */
export const listFailedRecordings = (platform: Platform, limit: number): FailedRecording[] =>
  platform.records
    .of(RECORDINGS)
    .list({ status: 'failed' }, { descending: true, limit })
    .map((recording) => {
      // The start of the recording is what goes out as createdAt. Without an owner's account there
      // is no address to show, but the recording is still listed.
      const { id, startedAt, ownerId, roomId, failureReason } = recording
      const name = countedNameOf(platform, recording)
      const owner = platform.records.of(USERS).get(ownerId ?? '')
      const user = owner && { email: owner.email }
      return { id, name, createdAt: startedAt, user, meetingId: roomId, reason: failureReason }
    })
