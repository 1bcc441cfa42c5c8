/*
 * Checks the arithmetic behind the time picker without rendering anything: texts go through
 * readTimeWindow, and the window that comes out is handed to the function under test. The cases
 * sit mostly at the edges, where a bound, a step or noon changes the answer.
 */
import { describe, expect, it } from 'vitest'
import {
  chooseTime,
  fitsNativeInput,
  getNativeLimits,
  HOURS,
  isHourDisabled,
  isMinuteDisabled,
  isPeriodDisabled,
  listMinutes,
  readNativeTime,
  readTimeWindow,
  type TimeWindowTexts,
} from './timeChoices'

/**
 * The hours are judged in the half-day of the value, or in the morning when there is none.
 */
const disabledHours = (texts: TimeWindowTexts) =>
  HOURS.filter((hour) => isHourDisabled(readTimeWindow(texts), hour))

// Text and a missing step become NaN, which fails both range checks and falls back to 5. A
// fraction is rounded down, and 60 is the largest step accepted.
it.each([
  [{ minuteStep: 0 }, 5],
  [{ minuteStep: 61 }, 5],
  [{ minuteStep: 'often' as unknown as number }, 5],
  [{}, 5],
  [{ minuteStep: 7.9 }, 7],
  [{ minuteStep: 60 }, 60],
])('takes the step of %j as %i minutes', (texts, step) => {
  expect(readTimeWindow(texts).step).toBe(step)
})

it('keeps a value between the steps among the minutes', () => {
  expect(listMinutes(readTimeWindow({ value: '10:07', minuteStep: 15 }))).toEqual([0, 7, 15, 30, 45])
  expect(listMinutes(readTimeWindow({ value: '', minuteStep: 30 }))).toEqual([0, 30])
})

describe('bounds', () => {
  it('turn off the hours, minutes and half-days outside them', () => {
    const afternoon = readTimeWindow({ min: '13:00' })
    expect([isPeriodDisabled(afternoon, 'AM'), isPeriodDisabled(afternoon, 'PM')]).toEqual([true, false])
    // Without a value the morning is meant, and even 11 AM ends at 11:59, before 13:00.
    expect(disabledHours({ min: '13:00' })).toEqual([...HOURS])
    // Now the afternoon is meant: 12 PM ends at minute 779, one short of 780, and 1 PM starts
    // right on it.
    expect(disabledHours({ min: '13:00', value: '14:00' })).toEqual([12])
    expect(isPeriodDisabled(readTimeWindow({ max: '11:30' }), 'PM')).toBe(true)
    const morning = readTimeWindow({ min: '09:20', max: '11:30', value: '09:30' })
    expect([0, 15, 20, 55].filter((minute) => isMinuteDisabled(morning, minute))).toEqual([0, 15])
    // Without a value there is no hour to judge a minute by, so none is turned off.
    expect(isMinuteDisabled(readTimeWindow({ min: '09:20' }), 0)).toBe(false)
  })

  it.each([
    [{}, { minute: 25 }, '09:25'],
    [{}, { period: 'PM' }, '21:00'],
    [{ value: '12:10' }, { period: 'AM' }, '00:10'],
    [{ value: '12:10' }, { hour: 1 }, '13:10'],
    [{ value: '09:30', min: '09:20' }, { hour: 8 }, '09:20'],
    [{ value: '10:45', max: '11:30' }, { hour: 11 }, '11:30'],
  ] as const)('hold what is chosen: %j and %j give %s', (texts, chosen, expected) => {
    expect(chooseTime(readTimeWindow(texts), chosen)).toBe(expected)
  })
})

describe('the system’s own time input', () => {
  // The bounds must lie on the step grid: 09:10 is minute 550, which leaves 10 when divided by 15.
  // A step of 7 fails because it doesn't divide the hour.
  it.each([
    [{ minuteStep: 15, min: '09:15', max: '17:00' }, true],
    [{ minuteStep: 15, min: '09:10' }, false],
    [{ minuteStep: 7 }, false],
  ])('can keep to %j: %s', (texts, expected) => {
    expect(fitsNativeInput(readTimeWindow(texts))).toBe(expected)
  })

  it('gives times on the grid and within the bounds, and nothing when it was cleared', () => {
    const window = readTimeWindow({ minuteStep: 15, min: '09:15', max: '17:00' })
    const read = (text: string) => readNativeTime(window, text)
    expect(['', '10:08', '08:00', '23:59'].map(read)).toEqual([undefined, '10:15', '09:15', '17:00'])
    // 23:59 would round up to 1440, which is past the day, so the last step before midnight is
    // taken.
    expect(readNativeTime(readTimeWindow({ minuteStep: 15 }), '23:59')).toBe('23:45')
    expect(getNativeLimits(readTimeWindow({ min: '17:00', max: '09:00' })).isEmpty).toBe(true)
  })
})
