/*
 * Pins how designed elements are recognized, read, stored, edited and hidden. Most cases are
 * tables of an input and the expected result; the timing of talking points runs on a fake clock.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { buildDesignerElementData } from './buildDesignerElementData'
import { LIVE_ELEMENT_CONTENT_SCHEMAS } from './contentSchemas'
import { keepOptionVotes } from './keepOptionVotes'
import { isDesignerElement } from './liveElementDesign'
import { scheduleTalkingPointAutoHide, talkingPointRemainingMs } from './talkingPointTiming'

// A block in `data` wins over one on the element even when its version is wrong, and the version
// must be the number 2, not the text '2'.
it.each([
  [{ data: { design: { v: 2 } } }, true],
  [{ data: null, design: { v: 2 } }, true],
  [{ data: { design: { v: 1 } }, design: { v: 2 } }, false],
  [{ data: { design: { v: '2' } } }, false],
  [null, false],
])('knows a designed element by its block: %j', (element, isDesigned) => {
  expect(isDesignerElement(element)).toBe(isDesigned)
})

// The limits are tested one step outside: 121 letters against 120, 60_001 ms against 60_000. A
// product list holds one item, so the second is cut, while the unknown `sku` stays. One option
// that is no record empties the whole list.
it.each([
  ['cta', { headline: 'x'.repeat(121), timerMinutes: 1.5 }, { headline: 'Your headline', timerMinutes: 15 }],
  ['cta', { buttonUrl: 'example.com/go' }, { buttonUrl: 'https://example.com/go' }],
  ['cta', { buttonUrl: 'javascript:alert(1)' }, { buttonUrl: '' }],
  [
    'product_showcase',
    { products: [{ price: '39', sku: 'a' }, {}] },
    { products: [{ price: 0, compareAtPrice: null, sku: 'a' }] },
  ],
  ['poll', { options: [{ text: 'One' }, 'Two'] }, { options: [] }],
  ['timer', { durationMinutes: 0.25 }, { durationMinutes: 0.25 }],
  ['talking_point', { auto_hide_ms: 60_001 }, { auto_hide_ms: 0 }],
] as const)('replaces what breaks a rule of %s by its default: %j', (kind, stored, read) => {
  expect(LIVE_ELEMENT_CONTENT_SCHEMAS[kind](stored)).toMatchObject(read)
})

// 'red' is no six-digit hex color and 'a;b' has a character that font names exclude, so no
// override is left.
it('stores only known fields, and never a start time', () => {
  const design = {
    preset: 'neon',
    startedAt: 5,
    kit: { primary: '#aabbcc', font: ' Lato ' },
    overrides: { text: 'red', font: 'a;b' },
  }
  expect(
    buildDesignerElementData('poll', design, { question: 'Why?', secret: 1, results_settings: {} }),
  ).toEqual({
    question: 'Why?',
    poll_type: 'multiple_choice',
    options: [],
    results_settings: { show_immediately: true },
    design: {
      v: 2,
      preset: 'studio',
      motion: 'lively',
      zone: 'lower',
      kit: { primary: '#aabbcc', font: 'Lato' },
    },
  })
})

// Equal texts are matched first, and an unmatched option then takes its own place if that is free.
// In the last row Juice stands at place 2, which Milk has already claimed, so it gets no votes.
it.each([
  ['a typo is corrected', ['Tea', 'Coffee', 'Milk'], [3, 5, 1]],
  ['the order changes', ['Milk', 'Tea', 'Cofee'], [1, 3, 5]],
  ['one goes and one comes: no vote counts twice', ['Cofee', 'Milk', 'Juice'], [5, 1, undefined]],
])('keeps the votes of options when %s', (_, texts, votes) => {
  const before = [
    { text: 'Tea', votes: 3 },
    { text: 'Cofee', votes: 5 },
    { text: 'Milk', votes: 1 },
  ]
  // Carries no votes, so any in the result must come from `before`.
  const edited: { text: string; votes?: number }[] = texts.map((text) => ({ text }))
  expect(keepOptionVotes(before, edited).map((option) => option.votes)).toEqual(votes)
})

describe('a talking point that hides', () => {
  afterEach(() => vi.useRealTimers())

  // 5_000 ms less the 1_000 elapsed leaves 4_000. Null means no countdown, for a duration or a
  // start of 0; a finished one gives 0.
  it.each([
    [5_000, 100, 1_100, 4_000],
    [5_000, 100, 6_100, 0],
    [0, 100, 100, null],
    [5_000, 0, 100, null],
  ])('of %i ms, started at %i, has at %i left: %s', (ms, startedAt, now, left) => {
    expect(talkingPointRemainingMs(ms, startedAt, now)).toBe(left)
  })

  it('is taken off again and again until that is confirmed, and never after a restart', async () => {
    vi.useFakeTimers()
    // Reads the faked clock, so the fake timers must be installed first.
    const point = { id: 'p', autoHideMs: 2_000, startedAt: Date.now() }
    const onExpire = vi
      .fn<() => Promise<boolean>>()
      .mockRejectedValueOnce(new Error('lost'))
      .mockResolvedValue(true)
    const onRestarted = vi.fn<() => void>()
    scheduleTalkingPointAutoHide({ ...point, now: Date.now, getCurrent: () => point, onExpire })
    scheduleTalkingPointAutoHide({
      ...point,
      now: Date.now,
      // Same id but another start: the element on stage is no longer the run that was scheduled.
      getCurrent: () => ({ ...point, startedAt: 1 }),
      onExpire: onRestarted,
    })
    await vi.advanceTimersByTimeAsync(1_999)
    expect(onExpire).not.toHaveBeenCalled()
    // Long enough for further tries: the first call rejects, the second confirms, and a third
    // would break the count below.
    await vi.advanceTimersByTimeAsync(10_000)
    expect(onExpire).toHaveBeenCalledTimes(2)
    expect(onRestarted).not.toHaveBeenCalled()
  })
})
