/*
 * Checks how stored timer records become run states, shown values and saved settings. Each run
 * state is built from the one before it, with the moment passed in as plain seconds, so no test
 * waits or fakes a clock. The editor tests go the other way: a record becomes a draft, and the
 * draft becomes the settings to store.
 */
import { expect, it } from 'vitest'
import { applyTimerBrandKit, buildTimerSaveConfig, normalizeTimerPayload, readTimer } from './timer'
import {
  formatTimerValue,
  IDLE_TIMER,
  nextTimerRound,
  pauseTimer,
  startTimer,
  timerUrgency,
  timerValueOf,
} from './timerRuntime'

// Hours appear from 3600 seconds on, or earlier if asked for. Only the format with days splits
// them off: 90061 is one day plus 3661 seconds.
it.each([
  [59.9, {}, '00:59'],
  [59, { showHours: true }, '00:00:59'],
  [3661, {}, '01:01:01'],
  [86_400, {}, '24:00:00'],
  [86_400, { format: 'HH_MM_SS' }, '24:00:00'],
  [90_061, { format: 'D_HH_MM_SS' }, '1d 01:01:01'],
  [-1, {}, '00:00'],
  [Number.NaN, {}, '00:00'],
])('shows %d seconds with %o as %s', (seconds, config, shown) => {
  expect(formatTimerValue(seconds, config)).toBe(shown)
})

// The four values are idle, running for 10 seconds, paused, and 5 seconds after resuming. A
// duration resumes from its 90 and shows 85. A date does not wait: at 1105 the target 1500 is 395
// away, so the pause is lost.
it.each([
  ['countdown_duration', [100, 90, 90, 85]],
  ['countup', [0, 10, 10, 15]],
  ['countdown_datetime', [500, 490, 490, 395]],
])('a %s goes on from a pause as its type demands', (type, values) => {
  const timer = readTimer({ timer_type: type, durationSeconds: 100, targetTimestamp: 1500 })
  const running = startTimer(timer, IDLE_TIMER, 1000)
  const paused = pauseTimer(timer, running, 1010)
  const resumed = startTimer(timer, paused, 1100)
  const moments = [
    [IDLE_TIMER, 1000],
    [running, 1010],
    [paused, 1050],
    [resumed, 1105],
  ] as const
  expect(moments.map(([run, now]) => timerValueOf(timer, run, now))).toEqual(values)
})

it('a loop keeps its beat, also after rounds that no host saw', () => {
  const timer = readTimer({ durationSeconds: 10 })
  // The first round ends at 1010. At 1034 two more whole rounds have passed, so the current one
  // began at 1030, not at the moment of the call.
  const run = startTimer(timer, IDLE_TIMER, 1000)
  expect([1010.3, 1034].map((now) => nextTimerRound(timer, run, now).serverStartTime)).toEqual([1010, 1030])
})

it('grows urgent by the share of time that is left', () => {
  const urgent = {
    urgencyColors: true,
    durationSeconds: 100,
    targetTimestamp: 1100,
    warningThresholds: { yellow: 50, red: 20 },
  }
  // The target lies 100 seconds after the start, so both countdowns have the same total and each
  // value is also its percentage.
  const levels = (type: string) =>
    [51, 20.9, 19.9].map(
      (value) =>
        timerUrgency(
          readTimer({ ...urgent, timer_type: type }),
          { status: 'running', serverStartTime: 1000 },
          value,
        )?.level,
    )
  expect(levels('countdown_duration')).toEqual(['safe', 'warning', 'critical'])
  expect(levels('countdown_datetime')).toEqual(['safe', 'warning', 'critical'])
  expect(levels('countup')).toEqual([undefined, undefined, undefined])
})

it('edits an older record, and saves none of the fields of the editor', () => {
  const draft = normalizeTimerPayload({
    duration: 90,
    label: 'Break',
    autostart: false,
    format: 'HH_MM_SS',
    own: 1,
  })
  expect(draft).toMatchObject({ name: 'Break', config: { durationMinutes: 1, durationSecondsInput: 30 } })
  const saved = buildTimerSaveConfig(applyTimerBrandKit(draft, { id: 'kit', colors: { primary: '#123456' } }))
  expect(saved).toMatchObject({
    durationSeconds: 90,
    labelText: 'Break',
    autoStartOnShow: false,
    showHours: true,
    own: 1,
  })
  expect(saved.theme).toEqual({ backgroundColor: '#123456', borderColor: '#123456', textColor: '#ffffff' })
  // The pattern ends in `$` so that `targetTimestamp`, which must be saved, does not match.
  expect(Object.keys(saved).filter((name) => /Minutes|Input|target(Date|Time)$/.test(name))).toEqual([])
})

it('keeps a target that was left alone to the second, and reads a typed one in the own zone', () => {
  // This target is not on a full minute, so rebuilding it from the date and time fields would
  // change it.
  const draft = normalizeTimerPayload({ timer_type: 'countdown_datetime', targetTimestamp: 1_900_000_017 })
  expect(buildTimerSaveConfig(draft)).toMatchObject({ targetTimestamp: 1_900_000_017, durationSeconds: 0 })
  const typed = { ...draft, config: { ...draft.config, targetDate: '2031-05-04', targetTime: '09:30' } }
  expect(buildTimerSaveConfig(typed).targetTimestamp).toBe(new Date(2031, 4, 4, 9, 30).getTime() / 1000)
})
