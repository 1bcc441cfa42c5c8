/*
 * Checks confetti physics and easing curves as plain functions, with no canvas or clock. A
 * constant in place of chance makes each thrown piece predictable.
 */
import { describe, expect, it } from 'vitest'
import { movePiece, throwConfetti } from './confetti/particles'
import { backOut, easeInOut, easeOut, expoInOut, expoOut, linear, sineInOut, toCssEasing } from './easing'

const always = (value: number) => () => value

describe('confetti', () => {
  const burst = { origin: { x: 1, y: 1 }, angle: 90, spread: 60, startVelocity: 40, particleCount: 12 }

  it('starts at its origin and flies within its fan', () => {
    // 0 gives one edge of the fan, 90 - 0.5 * 60 = 60 degrees; 0.5 gives straight up, and 0.999
    // almost 120.
    for (const draw of [0, 0.5, 0.999]) {
      const [piece] = throwConfetti(burst, 800, 600, always(draw))
      expect([piece?.x, piece?.y]).toEqual([800, 600])
      const degrees = (Math.atan2(-piece!.velocityY, piece!.velocityX) * 180) / Math.PI
      expect(degrees).toBeGreaterThanOrEqual(60 - 1e-9)
      expect(degrees).toBeLessThanOrEqual(120)
    }
  })

  it('rises, comes down again and ends after its ticks', () => {
    const [piece] = throwConfetti({ ...burst, ticks: 200 }, 800, 600, always(0.5))
    let highest = 600
    // Starts at 1 because the call that returns false also moves the piece by a frame.
    let frames = 1
    while (movePiece(piece!)) {
      highest = Math.min(highest, piece!.y)
      frames += 1
    }
    expect(frames).toBe(200)
    // The speed is 40 * 0.75 = 30, so the piece climbs about 204 pixels in 22 frames, to roughly
    // 396, before the fall of 3 per frame wins.
    expect(highest).toBeLessThan(400)
    expect(piece!.y).toBeGreaterThan(highest + 200)
  })
})

describe('easing', () => {
  it.each([
    ['linear', linear],
    ['easeOut', easeOut(4)],
    ['easeInOut', easeInOut(3)],
    ['expoOut', expoOut],
    ['expoInOut', expoInOut],
    ['sineInOut', sineInOut],
    ['backOut', backOut(2.4)],
  ])('%s begins at 0 and arrives at 1', (_name, ease) => {
    expect(ease(0)).toBeCloseTo(0, 2)
    expect(ease(1)).toBe(1)
  })

  it('backOut passes its goal by a tenth', () => {
    const highest = Math.max(...Array.from({ length: 100 }, (_, index) => backOut()(index / 100)))
    expect(highest).toBeCloseTo(1.1, 2)
  })

  it('is handed to the browser as a list of points', () => {
    // The second of the 41 points is 1 - (1 - 1/40) ** 2 = 0.049375, rounded to four digits.
    expect(toCssEasing(easeOut(2))).toMatch(/^linear\(0,0\.0494,.+,1\)$/)
  })
})
