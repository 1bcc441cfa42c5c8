/*
 * Pins the wording at both sides of the planned start. At 12:15 the planned time is no longer
 * ahead, so the count switches to the true start: 12:15 − 12:03 = 12 min.
 */
import { expect, test } from 'vitest'
import { translate } from '@/lib/language/translate'
import { sessionTimeLabel } from './sessionStartTimeLabel'

const at = (time: string) => `2026-03-04T${time}:00Z`

test.each([
  { now: '12:10', label: 'started early' },
  { now: '12:15', label: 'started 12 min ago' },
  { now: '12:40', label: 'started 37 min ago' },
])('a meeting for 12:15 that began at 12:03 reads "$label" at $now', ({ now, label }) => {
  const meeting = { status: 'live', scheduled_start: at('12:15'), startedAt: at('12:03') }
  expect(sessionTimeLabel(meeting, new Date(at(now)), translate)).toBe(label)
})
