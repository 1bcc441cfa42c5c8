/*
 * Uses fake timers to check which changes `Steps` passes on and when.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Steps } from './Steps'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('tells a few changes at once, a flood of them in steps, and always the last one', () => {
  let now = 0
  const told: number[] = []
  const steps = new Steps(
    () => told.push(now),
    () => 500,
    () => 3,
  )
  const change = () => {
    now += 1
    steps.ask()
  }
  for (let count = 0; count < 200; count += 1) {
    change()
    vi.advanceTimersByTime(10)
  }
  // The first three go out at once. Changes come 10 ms apart, so each step of 500 ms then covers
  // 50 of them.
  expect(told).toEqual([1, 2, 3, 50, 100, 150, 200])
  // A step that ends with nothing due resets the count, so change 201 is told at once.
  vi.advanceTimersByTime(1_000)
  expect(told).toHaveLength(7)
  change()
  expect(told.at(-1)).toBe(201)
})
