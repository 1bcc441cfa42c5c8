/*
 * Tests the pure logic behind the live cards: models from stored elements, colors and fonts, spin
 * plans, and the texts for clocks, prices and e-mail checks. Nothing is rendered, and times and
 * most random draws are passed in as arguments, so the expected numbers are fixed.
 */
import { describe, expect, it } from 'vitest'
import { contrastRatio, hexToHsl, hslToHex } from '@/lib/look/hexColors'
import { formatCountdown, formatPrice, leadEmailProblem } from '../cards/parts/cardTexts'
import { segmentSlot } from '../cards/wheel/WheelFace'
import { countingText } from '../motion/countUpNumbers'
import { toLiveElementModel } from './liveElementModel'
import { brandKitToLiveKit, liveElementPalette, liveElementTokens } from './liveTokens'
import { createSpinPlan, spinSecondsLeft, spinStartRotation } from './spinPlan'

/**
 * Holds both extremes and the hard middle: '#777777' reaches only about 4.5 against white and 4.7
 * against black, so little room is left for derived colors.
 */
const COLORS = ['#000000', '#FFFFFF', '#777777', '#6A20BF', '#FFEE00', '#00C853', '#E0245E', '#12C4FF']

it('makes a model only of a designed element of a live kind', () => {
  const design = { v: 2 }
  // This one has a design but not a canonical type name; the next has the right type but no
  // design.
  expect(toLiveElementModel({ type: 'talkingPoint', data: { design } })).toBeNull()
  expect(toLiveElementModel({ type: 'poll', data: {} })).toBeNull()
  // As `data` is no record, the fields are read from the element itself. The text '7' must become
  // a number, and the 3 must give way to an empty record.
  const flat = { type: 'cta', data: null, design, headline: 'Hi', _clickCount: '7', _clickStats: 3 }
  expect(toLiveElementModel(flat)).toMatchObject({
    id: 'cta-draft',
    content: { headline: 'Hi' },
    clickCount: 7,
    clickStats: {},
  })
})

describe('colors and fonts', () => {
  it.each(COLORS)('keep all that is derived from the background %s readable', (background) => {
    // Colors are adjusted by way of HSL, so the round trip must not shift them.
    expect(hslToHex(hexToHsl(background))).toBe(background)
    for (const preset of ['studio', 'spotlight', 'editorial'] as const) {
      for (const primary of COLORS) {
        const { text, muted, button, buttonText } = liveElementPalette({ primary }, preset, { background })
        const ratios = [text, muted, button].map((color) => contrastRatio(color, background))
        // 4.5 is the WCAG AA minimum for normal text. The button's label is measured against the
        // button, the rest against the background.
        expect(Math.min(...ratios, contrastRatio(buttonText, button))).toBeGreaterThanOrEqual(4.5)
      }
    }
  })

  it('override nothing unless the host did', () => {
    expect(Object.keys(liveElementTokens(null)).map((name) => name.slice(0, 4))).toEqual(
      Array(10).fill('--k-'),
    )
    expect(liveElementTokens(null, { background: '#ffffff' })).toMatchObject({ '--o-ink': '#2E2E2E' })
  })

  it('follow the kit, but for the editorial serif', () => {
    const kit = brandKitToLiveKit({
      _id: 'k',
      colors: { primary: '#abc', secondary: '#112233' },
      fonts: { heading: "Lato'; }" },
    })
    // '#abc' is refused, so the default primary returns. The secondary color serves as accent, and
    // the font name loses its quote, semicolon and brace.
    expect(liveElementPalette(kit, 'studio')).toMatchObject({
      primary: '#6A20BF',
      accent: '#112233',
      font: 'Lato',
    })
    expect(liveElementPalette(kit, 'editorial').font).toBe('Fraunces')
    expect(liveElementTokens(kit, { font: 'Fraunces' }, 'editorial')['--o-display-wght']).toBe('600')
  })
})

describe('a spin', () => {
  it.each([2, 3, 7, 8])('stops with the winner of %i clearly under the pin, spin after spin', (count) => {
    let plan = null
    // Includes both ends of the random range, where a stop would come closest to a segment's
    // border.
    for (const chance of [0, 0.999, 0.5, 0.26, 0.74]) {
      plan = createSpinPlan(plan, count, 0, () => chance)
      // Turns the final angle into a position in segments. With 8 segments, a rest of 337.5
      // degrees gives 22.5 / 360 * 8 = 0.5, the middle of segment 0.
      const underPin = ((360 - (plan.targetRotation % 360)) / 360) * count
      // The stop may lie 0.3 of a segment off the middle; the last digit allows for rounding. Each
      // spin also makes at least five full turns, 1800 degrees.
      expect(Math.abs(underPin - plan.winnerIndex - 0.5)).toBeLessThan(0.3001)
      expect(plan.targetRotation - plan.startRotation).toBeGreaterThanOrEqual(1800)
    }
  })

  it.each([
    ['just after its start', 300, true, 4.7, 40],
    ['near its end', 3_000, true, 2, 1280],
    ['with a clock that is not trusted', 9_000, false, 5, 40],
  ])('is joined %s', (_, now, isFresh, seconds, from) => {
    // The rotations are fixed by hand because this plan draws its winner at random.
    const spin = { ...createSpinPlan(null, 4, 0), startRotation: 40, targetRotation: 2000 }
    // A spin lasts 5 seconds, so 300 ms after its start 4.7 are left. Without a trusted clock the
    // whole spin is played, although `now` is past its end.
    expect(spinSecondsLeft(spin, now, isFresh)).toBe(seconds)
    expect(spinStartRotation(spin, seconds)).toBe(from)
  })

  it('never has two neighbors of one color', () => {
    for (let count = 2; count <= 8; count++) {
      for (let index = 0; index < count; index++) {
        // The modulo also compares the last segment with the first, where two alternating colors
        // would clash for odd counts.
        expect(segmentSlot(index, count)).not.toBe(segmentSlot((index + 1) % count, count))
      }
    }
  })
})

it('writes clocks, prices and counting numbers', () => {
  // Seconds round up, so 800 ms still shows 00:01, and negative time stays at zero.
  expect([-1, 800, 59_100, 5_400_000].map(formatCountdown)).toEqual(['00:00', '00:01', '01:00', '1:30:00'])
  expect([formatPrice(49, 'eur'), formatPrice(49.5, 'EUR')]).toEqual(['$49', '€49.50'])
  expect(['$2,599.00 USD', '$49', 'Free'].map((text) => countingText(text)?.(0.5))).toEqual([
    '$1,299.50 USD',
    '$25',
    undefined,
  ])
  expect(['a@b.co', 'a@b.c', 'a @b.co', ' '].map((typed) => leadEmailProblem(typed, false) === '')).toEqual([
    true,
    false,
    false,
    true,
  ])
})
