import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import SpinWheelStage from './SpinWheelStage'

vi.mock('@/lib/motion/reducedMotion', () => ({ prefersReducedMotion: () => true }))
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const WHEEL = { outcomeMode: 'entries', entries: ['Ana', 'Ben'], eligibility: { requireApproval: false } }

function host(wheel: AnyRecord = WHEEL) {
  const spin = vi.fn<(element: unknown, plan: AnyRecord) => void>()
  const stage = {
    view: 'host',
    isPlaybackAuthority: true,
    actions: { spin, listAudience: () => ['Gus', 'Cleo'] },
  } as const
  const stageWith = (data: AnyRecord) => (
    <SpinWheelStage
      element={{ id: 'w', type: 'spin_wheel', data: { ...wheel, ...data } }}
      isStaged={false}
      stage={stage}
    />
  )
  const { rerender } = render(stageWith({}))
  return {
    press: () => fireEvent.click(screen.getByRole('button', { name: /^Spin/ })),
    sent: () => spin.mock.calls.map(([, plan]) => plan),
    hear: (data: AnyRecord) => rerender(stageWith(data)),
    outcomeAfter(ms: number) {
      act(() => void vi.advanceTimersByTime(ms))
      return screen.getByRole('status').textContent
    },
  }
}

it('turns only when the room answers, and repeats an unanswered draw instead of making another', () => {
  const { press, sent, hear, outcomeAfter } = host()
  press()
  press()
  expect([outcomeAfter(3000), sent().length]).toEqual(['Ready to spin', 1])
  press()
  expect(sent()[1]).toEqual(sent()[0])
  hear({ _spinState: { ...sent()[0], startedAt: Date.now() } })
  press()
  expect([outcomeAfter(3100), sent().length]).toEqual(['Spinning…', 2])
  expect(outcomeAfter(100)).toBe(`Winner selected${WHEEL.entries[sent()[0]!.winnerIndex as number]}`)
})

it('keeps its result through a broken spin, and drops it when the list is edited', () => {
  const { press, sent, hear, outcomeAfter } = host()
  press()
  hear({ _spinState: sent()[0] })
  const result = outcomeAfter(3200)
  hear({ _spinState: { spinId: 'junk' } })
  expect(outcomeAfter(0)).toBe(result)
  hear({ _spinState: sent()[0], entries: ['Ana', 'Bea'] })
  expect(outcomeAfter(5000)).toBe('Ready to spin')
})

it('draws among the audience when that is its source', () => {
  const { press, sent, hear, outcomeAfter } = host({ ...WHEEL, eligibility: { source: 'all_viewers' } })
  press()
  hear({ _spinState: sent()[0] })
  expect(outcomeAfter(3200)).toMatch(/announced yet(Gus|Cleo)$/)
})
