/*
 * Turns the server's health figures into translated pairs of label and value, grouped as deploy,
 * host, database and realtime. The sections are first unpacked with empty defaults, so a partial
 * answer still gives the same rows in the same order. Texts that are missing or empty become the
 * word for unknown, and database figures that could not be read become the word for unavailable.
 */
import type { SystemHealth } from '@protocol/staffOperations'
import type { Translate } from '@/lib/language/translate'
import { formatAdminNumber as count } from '../../kit/formats'

/** A label and its value, both as they are shown. */
export type HealthField = readonly [label: string, value: string]

/** The server's own figures in words, by section. What it has left out is said to be unknown. */
export function describeHealth(t: Translate, health: SystemHealth) {
  // The defaults cover a section that is undefined, not one that is null. Here process is the
  // section of the answer and hides the global of that name.
  const { deploy = {}, process = {}, system = {}, database = {}, realtime = {} } = health
  const { serverStatus: { connections } = {}, dbStats } = database
  const [unknown, unavailable] = [t('unknown'), t('unavailable')]
  // Undefined has to be tested before the flag itself, or a flag that was not reported would read
  // as off.
  const either = (flag: boolean | undefined, on: string, off: string) => {
    if (flag === undefined) return unknown
    return flag ? on : off
  }
  // A reported 0 stays "0%", because ?? replaces null and undefined but not zero.
  const hostMemory = t('{percent}% ({free} MB free of {total} MB)', {
    percent: system.memUsedPercent ?? '?',
    free: count(system.freeMemMb),
    total: count(system.totalMemMb),
  })
  // With satisfies the rows are checked as pairs while the return type keeps the four section
  // names.
  return {
    deploy: [
      [t('Deploy SHA'), deploy.sha || unknown],
      [t('Environment'), deploy.environment || unknown],
      [t('Branch'), deploy.branch || unknown],
      [t('Replica / Region'), `${deploy.replicaId || unknown} · ${deploy.region || unknown}`],
    ],
    host: [
      [t('Process Memory (RSS)'), `${count(process.memoryRssMb)} MB`],
      [t('Heap Used / Total'), `${count(process.heapUsedMb)} / ${count(process.heapTotalMb)} MB`],
      [t('Host Memory Used'), hostMemory],
      [
        t('Load Avg (1/5/15m)'),
        [system.loadAvg1, system.loadAvg5, system.loadAvg15].map((load) => load ?? '?').join(' / '),
      ],
    ],
    database: [
      [t('Database'), database.name || unknown],
      [
        t('Connections (current/available)'),
        connections ? `${connections.current} / ${connections.available}` : unavailable,
      ],
      [
        t('Data / Storage Size'),
        dbStats ? `${count(dbStats.dataSizeMb)} / ${count(dbStats.storageSizeMb)} MB` : unavailable,
      ],
      [t('Collections'), count(database.collectionCount)],
    ],
    realtime: [
      [t('Adapter'), either(realtime.adapterEnabled, t('enabled'), t('single-node'))],
      [t('Healthy'), either(realtime.adapterHealthy, t('yes'), t('no'))],
      [t('Connected Sockets'), count(realtime.connectedSockets)],
      [t('Redis Required'), realtime.redisRequired ? t('yes') : t('no')],
    ],
  } satisfies Record<string, HealthField[]>
}
