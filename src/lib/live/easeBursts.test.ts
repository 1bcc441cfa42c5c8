import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { easeBursts } from './easeBursts'
import { createLive } from './Live'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function follow() {
  const live = createLive(0)
  const told: number[] = []
  easeBursts(live.subscribe)(() => told.push(live.get()))
  return { live, told }
}

it('tells of single changes at once, and of a flood in steps that end with the last one', () => {
  const { live, told } = follow()
  for (let count = 1; count <= 5; count += 1) live.set(count)
  expect(told).toEqual([1, 2, 3, 4, 5])
  for (let count = 6; count <= 500; count += 1) {
    live.set(count)
    vi.advanceTimersByTime(2)
  }
  expect(told.length).toBeLessThan(45)
  vi.advanceTimersByTime(100)
  expect(told.at(-1)).toBe(500)
  vi.advanceTimersByTime(200)
  live.set(501)
  expect(told.at(-1)).toBe(501)
})

it('leaves as much time for everything else as screens take to draw', async () => {
  let drawnMs = 0
  vi.spyOn(performance, 'now').mockImplementation(() => Date.now() + drawnMs)
  const live = createLive(0)
  easeBursts(live.subscribe)(() => (drawnMs += 200))
  for (let count = 1; count <= 400; count += 1) {
    live.set(count)
    await vi.advanceTimersByTimeAsync(10)
  }
  expect(drawnMs).toBeLessThan(400 * 10 + 12 * 200)
})
