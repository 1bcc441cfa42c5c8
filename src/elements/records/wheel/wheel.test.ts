/*
 * Follows a wheel from its stored record through the editor's draft to a finished spin. Random
 * draws, moments and translations are passed in as arguments, so every result is exact. The first
 * group covers picking a winner, turning to it and joining late; the second covers reading,
 * editing and saving.
 */
import { describe, expect, it } from 'vitest'
import { normalizeSpinWheel } from './spinWheel'
import {
  buildSpinWheelPayload,
  canSaveSpinWheel,
  createDefaultSpinWheel,
  readSpinWheelDraft,
  withWheelUseCase,
} from './wheelDraft'
import { drawEntrants, segmentsOfEntrants } from './wheelEntrants'
import {
  createSpin,
  nearestRest,
  normalizeSpinState,
  pickWeightedSegment,
  planSpinMove,
  sliceAngles,
} from './wheelSpin'

const weighted = (...weights: number[]) => weights.map((weight) => ({ weight }))
/**
 * Five full turns in 3.2 seconds. `startedAt` and the moments given to `planSpinMove` are in
 * milliseconds, unlike the duration.
 */
const SPIN = { spinId: 's', targetRotation: 1800, startRotation: 0, durationSeconds: 3.2, startedAt: 0 }

describe('a spin', () => {
  // The draw is a share of the total weight. With a total of 4, 0.25 lands exactly on the first
  // border and still belongs to place 0, while 0.3 gives 1.2 and place 1. A weight of 0 is passed
  // over even by a draw of 0, unless all weights are 0: then the places share the chance equally.
  // An empty list gives -1.
  it.each([
    [[1, 1, 2], 0.2, 0],
    [[1, 1, 2], 0.25, 0],
    [[1, 1, 2], 0.3, 1],
    [[1, 1, 2], 0.75, 2],
    [[0, 1], 0, 1],
    [[0, 0], 0.6, 1],
    [[], 0.5, -1],
  ])('among the weights %j the draw %d picks place %d', (weights, draw, index) => {
    expect(pickWeightedSegment(weighted(...weights), () => draw).index).toBe(index)
  })

  it('goes forward by four to six turns and ends with the winner under the pointer', () => {
    const wheel = normalizeSpinWheel({ rewards: weighted(1, 35, 2, 1.5) })
    let rotation = 0
    // Of the total weight 39.5 these draws reach about 0.4, 19.8, 36.7 and 39.1, which lie in four
    // different segments, so each one wins once. The same draw also sets the turns: 4, 5, 6 and 6.
    for (const draw of [0.01, 0.5, 0.93, 0.99]) {
      const { targetRotation, winnerIndex } = createSpin(wheel, rotation, 0, () => draw)!
      const { from, to } = sliceAngles(wheel.segments)[winnerIndex]!
      // The wheel turns forward, so a slice whose middle is at 90 degrees is under the pointer at
      // a rotation of 270.
      expect(360 - (targetRotation % 360)).toBeCloseTo((from + to) / 2)
      expect(Math.floor((targetRotation - rotation) / 360)).toBe(4 + Math.floor(draw * 3))
      // The next spin starts where this one ended, so the turns are also checked from a wheel that
      // is not at zero.
      rotation = targetRotation
    }
    expect(createSpin(normalizeSpinWheel({ rewards: weighted(1) }), 0, 0)).toBeNull()
  })

  // A duration is bounded to 0.3 to 10 seconds. A start that is out of range is only dropped, but
  // a bad target or an empty id voids the whole spin.
  it.each([
    [{ durationSeconds: 30 }, { durationSeconds: 10 }],
    [
      { durationSeconds: '0.1', startRotation: 1e9 },
      { durationSeconds: 0.3, startRotation: null },
    ],
    [{ targetRotation: 'far' }, null],
    [{ targetRotation: 1e9 }, null],
    [{ spinId: '' }, null],
  ])('with %j is read as %j', (given, read) => {
    expect(normalizeSpinState({ ...SPIN, ...given })).toEqual(read && { ...SPIN, ...read })
  })

  // A wheel at 5000 is already past the target 1800 and would have to turn back, so it begins at
  // the spin's own start. After 1600 of 3200 milliseconds, who joins begins at 900 and has 1600
  // left.
  it.each([
    ['from where the wheel stands', 20, 100, { from: 20, ms: 3100, isSpinning: true }],
    ['from its start on a wheel that missed others', 5000, 0, { from: 0, ms: 3200, isSpinning: true }],
    ['from half way for who joins then', 0, 1600, { from: 900, ms: 1600, isSpinning: true }],
    ['as a short settle when it is over', 0, 13_200, { from: 1710, ms: 350, isSpinning: false }],
  ])('is shown %s', (_, rotation, now, move) => {
    expect(planSpinMove(normalizeSpinState(SPIN)!, rotation, now)).toEqual({ ...move, to: 1800 })
  })

  it('that is cleared lets the wheel rest by the shortest way', () => {
    // From 1990 it is 190 degrees back to 1800 but 170 on to 2160. At 1980 both ways are 180, and
    // the wheel goes back.
    expect([1850, 1990, 1980].map(nearestRest)).toEqual([1800, 2160, 1800])
  })

  it('among a large audience can reach its last member', () => {
    const names = Array.from({ length: 40 }, (_, index) => `Guest ${index}`)
    let lot = 1
    // Each call returns a lower number than the last, which puts the last guest first. Cutting the
    // list to 16 before the draw would leave that guest out.
    const segments = segmentsOfEntrants(
      drawEntrants(names, () => (lot -= 0.01)),
      [],
    )
    expect([segments?.length, segments?.[0]?.label]).toEqual([16, 'Guest 39'])
    expect(segmentsOfEntrants(['Alone'], [])).toBeNull()
  })
})

describe('a wheel', () => {
  it('of an older record has the same segments on stage and in the editor', () => {
    const segments = Array.from({ length: 20 }, (_, index) => ({ name: `Prize ${index}`, weight: index - 1 }))
    const stored = { segments, position: 'side_panel', size: 'large', display: { size: 'standard' } }
    const wheel = normalizeSpinWheel({ name: 'Old', data: stored })
    expect(wheel).toMatchObject({ title: 'Old', display: { position: 'side_panel', size: 'standard' } })
    expect(wheel.segments.map(({ weight }) => weight).slice(0, 4)).toEqual([1, 1, 1, 2])
    expect(wheel.segments).toHaveLength(16)
    // The editor's draft must go through the same limits, or a wheel would change by being opened
    // and saved.
    expect(normalizeSpinWheel(readSpinWheelDraft(stored)).segments).toEqual(wheel.segments)
  })

  it("takes a kit's palette without repeats", () => {
    const { entries } = createDefaultSpinWheel({
      id: 'k',
      colors: { primary: '#111111', secondary: '#222222' },
    })
    // The kit has only two colors for four entries, so the rest come from built-in ones.
    expect(entries.map(({ color }) => color)).toEqual(['#111111', '#222222', '#fbbf24', '#22d3ee'])
  })

  it('follows its use case', () => {
    const buyers = withWheelUseCase(createDefaultSpinWheel(), 'buyer_winner')
    const digital = withWheelUseCase(buyers, 'digital_reward')
    // The second change must also undo what the first one had set.
    expect([buyers, digital].map(({ eligibility }) => eligibility.requirePurchase)).toEqual([true, false])
    expect([digital.outcomeMode, digital.rewards[0]?.type]).toEqual(['rewards', 'digital_access'])
  })

  it("starts in the host's language", () => {
    const translated = (sentence: string) => `¡${sentence}`
    const fresh = readSpinWheelDraft(null, translated)
    const digital = withWheelUseCase(fresh, 'digital_reward', translated)
    const textsOf = ({ title, subtitle, entries, rewards }: typeof fresh) =>
      [title, subtitle, entries[0]?.label, rewards[0]?.label].join()
    // The mark shows which texts went through the translator. The use case replaces title,
    // subtitle and rewards, but leaves the entries alone.
    expect([fresh, digital].map(textsOf)).toEqual([
      '¡Spin to win,¡The wheel chooses live.,¡Viewer 1,¡10% off',
      '¡Spin for a digital reward,¡Reveal bonus access, downloads, or member perks.,¡Viewer 1,¡VIP replay access',
    ])
  })

  it('is saved with its labeled segments, and needs two', () => {
    const fresh = { ...createDefaultSpinWheel(), name: ' Draw ' }
    const labeled = (...labels: string[]) => ({
      ...fresh,
      entries: labels.map((label) => ({ ...fresh.entries[0]!, label })),
    })
    expect(canSaveSpinWheel(labeled('A', ' ', ''))).toBe(false)
    // The name is trimmed, while a label keeps its spaces and is dropped only if nothing else is
    // in it.
    expect(buildSpinWheelPayload(labeled(' A', 'B', ' '))).toMatchObject({
      name: 'Draw',
      entries: [{ label: ' A' }, { label: 'B' }],
    })
  })
})
