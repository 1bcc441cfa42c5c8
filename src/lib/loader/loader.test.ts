/*
 * Holds the loader's modules to what they expect of each other: animation periods that fit the
 * shared loop, a style for each class drawn, lines that follow the page clock, and brand colors
 * that are either usable as CSS or refused.
 */
import { describe, expect, it } from 'vitest'
import { LOADER_LOOP_MS, loaderLineIndex, msToNextLoaderLine } from './loaderClock'
import { toLoaderColors } from './loaderColors'
import { LOADER_SCENES } from './loaderScenes'
import { LOADER_STYLE } from './loaderStyle'

describe('scene animations', () => {
  // A loader begins at the page clock's place in the loop: a period that doesn't fit would jump at every takeover.
  it('all fit a whole number of times into the loop', () => {
    // Reads the finished style text, so it depends on each motion naming its duration in a rule of
    // its own.
    const rules = [...LOADER_STYLE.matchAll(/\.(m-\w+)\{[^}]*animation-duration:([\d.]+)s[^}]*\}/g)]
    expect(rules.length).toBeGreaterThan(10)
    for (const [rule, name, seconds] of rules) {
      const isOneWay = rule.includes('animation-direction:normal')
      // An alternating animation is back at its start after two durations: .6s makes a period of
      // 1,200 ms, ten to the loop.
      const periodMs = Number(seconds) * 1000 * (isOneWay ? 1 : 2)
      expect(Math.round(LOADER_LOOP_MS % periodMs), name).toBe(0)
    }
  })

  it('have a style for every class that the pictures use', () => {
    // An attribute such as "f-primary m-breathe" counts as two names, and each needs its own rule.
    const names = LOADER_SCENES.flatMap(({ picture }) =>
      [...picture.matchAll(/class="([^"]+)"/g)].flatMap(([, classes = '']) => classes.split(' ')),
    )
    for (const name of new Set(names)) expect(LOADER_STYLE).toContain(`.${name}{`)
  })
})

describe('lines', () => {
  it.each([
    [0, 0],
    [3_199, 0],
    [3_200, 1],
    [12_799, 3],
    [12_800, 0],
  ])('at %i ms of the page clock line %i shows', (clockMs, line) => {
    expect(loaderLineIndex(clockMs)).toBe(line)
  })

  it('change just after a step of the page clock, also when the timer fires early', () => {
    expect(msToNextLoaderLine(3_000)).toBe(220)
    expect(loaderLineIndex(3_000 + msToNextLoaderLine(3_000) - 15)).toBe(1)
  })
})

describe('toLoaderColors', () => {
  // An unusable accent falls back to the primary color, while an unusable primary refuses the
  // whole pair.
  it.each([
    [
      { primary: '#abc', accent: '#00C853' },
      { primary: '#abc', accent: '#00C853' },
    ],
    [
      { primary: '262 83.5% 58%', accent: 'red' },
      { primary: 'hsl(262 83.5% 58%)', accent: 'hsl(262 83.5% 58%)' },
    ],
    [{ primary: 'purple', accent: '#fff' }, null],
    [{ primary: '#12345678' }, null],
    [{ primary: '#abc;background:url(//x)' }, null],
    [null, null],
  ])('of %j are %j', (colors, expected) => {
    expect(toLoaderColors(colors)).toEqual(expected)
  })
})
