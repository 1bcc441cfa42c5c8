import { tzScan } from '@date-fns/tz'
import { DAY_MS, MINUTE_MS } from '@protocol/durations'
import { zoneOffsetAt } from '@/lib/time/wallClock'
import { keepLastAnswer } from './keepLastAnswer'

const YEARS_AHEAD = 5

const offsetText = (minutes: number) =>
  (minutes < 0 ? '-' : '+') +
  new Date(Math.abs(minutes) * MINUTE_MS).toISOString().slice(11, 16).replace(':', '')

/**
 * A change of the clocks: from this moment they are `to` minutes ahead of UTC. The moment is
 * written in the time before the change.
 */
function describeChange(atMs: number, from: number, to: number): string[] {
  const kind = to > from ? 'DAYLIGHT' : 'STANDARD'
  const onset = new Date(atMs + from * MINUTE_MS).toISOString().slice(0, 19).replace(/[-:]/g, '')
  return [
    `BEGIN:${kind}`,
    `DTSTART:${onset}`,
    `TZOFFSETFROM:${offsetText(from)}`,
    `TZOFFSETTO:${offsetText(to)}`,
    `END:${kind}`,
  ]
}

/** A zone's clock changes from a start on, for calendar programs that do not know the zone by its name. */
export const describeZone = keepLastAnswer((zone: string, startMs: number) => {
  const start = new Date(startMs - DAY_MS)
  start.setUTCMinutes(0, 0, 0)
  const offset = zoneOffsetAt(start, zone) / MINUTE_MS
  const changes = tzScan(zone, { start, end: new Date(startMs + YEARS_AHEAD * 366 * DAY_MS) })
  return [
    'BEGIN:VTIMEZONE',
    `TZID:${zone}`,
    ...describeChange(+start, offset, offset),
    ...changes.flatMap(({ date, change, offset: after }) => describeChange(+date, after - change, after)),
    'END:VTIMEZONE',
  ].join('\r\n')
})
