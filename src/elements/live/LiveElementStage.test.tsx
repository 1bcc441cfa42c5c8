/*
 * Drives the whole card layer through its public props, on a fake clock that starts at `START`.
 * The tests render a list of elements, let time pass, press real buttons and read the text that
 * results. Rerendering with another list plays the part of the host or the room, while mocked
 * actions play the server's answers. Every wait has to go through `pass`, since no timer fires by
 * itself here.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { answerMemoryKey } from './layer/answerMemory'
import type { LiveElementActions } from './layer/liveRuntimes'
import { LiveElementStage, type LiveElementStageProps } from './LiveElementStage'

const START = 1_700_000_000_000
/**
 * Replaces the browser's animations by an object that can be cancelled and finished, and lets a
 * test count how many were started.
 */
const animate = vi.fn<() => object>(() => ({ cancel() {}, finish() {} }))

/**
 * The id is the type, so two calls with one type describe the same element. Another `startedAt`
 * makes it a new showing of that element.
 */
const designed = (type: string, data: object, startedAt = START) => ({
  element: { id: type, type, data: { ...data, design: { v: 2, startedAt } } },
})
/**
 * Tea has 2 of 3 votes and Milk 1 of 3, hence the 67% and 33% below. A press adds nothing to these
 * shared counts.
 */
const poll = (startedAt?: number) =>
  designed(
    'poll',
    {
      options: [
        { text: 'Tea', votes: 2 },
        { text: 'Milk', votes: 1 },
      ],
    },
    startedAt,
  )
/**
 * Advancing inside `act` lets React apply the updates. With 0 ms it still settles promises that
 * are already resolved or rejected.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const press = async (name: string | RegExp) => {
  fireEvent.click(screen.getByRole('button', { name }))
  await pass(0)
}

function showStage(props: LiveElementStageProps) {
  const { rerender, container, unmount } = render(<LiveElementStage {...props} />)
  // Keeps the other props and swaps the list; called without elements, it empties the stage.
  const show = (...elements: { element: object }[]) =>
    rerender(<LiveElementStage {...props} elements={elements} />)
  return {
    show,
    unmount,
    words: () => container.textContent,
    find: (selector: string) => container.querySelector(selector),
  }
}

beforeEach(() => {
  vi.useFakeTimers({ now: START })
  Object.assign(Element.prototype, { animate, getAnimations: () => [] })
  sessionStorage.clear()
})
// Unmounting comes first, so that timers are cleared on the same fake clock that set them.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

// `poll()` builds new objects of equal content, so this fails if items are compared by identity.
// The mock is cleared after the first entrance has played.
it('plays no entrance again for a list of the same content', async () => {
  const stage = showStage({ elements: [poll()] })
  await pass(2_000)
  animate.mockClear()
  stage.show(poll())
  expect(animate).not.toHaveBeenCalled()
  expect(stage.find('.hve-settled.hve-amb')).not.toBeNull()
})

// At 3,001 ms the card is still in the page but marked as leaving, and its zone no longer counts
// it. Its exit is over within another second.
it('lets a talking point leave when its time is up, but not its preview', async () => {
  const point = designed('talking_point', { auto_hide_ms: 3_000 })
  const live = showStage({ elements: [point] })
  const preview = showStage({ elements: [{ ...point, preview: true }] })
  await pass(3_001)
  expect(live.find('.hve-zone--lower[data-count="0"] .is-leaving')).not.toBeNull()
  await pass(1_000)
  expect(live.words()).toBe('')
  expect(preview.words()).toContain('Preview · only you')
})

// The timer runs 15 s, so 9 remain after 6. The offer runs 60 s but began 50 s earlier, so 4
// remain. At 15 s both are over.
it('counts down by the start that everybody shares', async () => {
  const stage = showStage({
    elements: [
      designed('timer', { durationMinutes: 0.25 }),
      designed('cta', { showTimer: true, timerMinutes: 1 }, START - 50_000),
    ],
  })
  await pass(6_000)
  expect(stage.find('.is-urgent')?.textContent).toContain('00:09')
  expect(stage.words()).toContain('Offer ends in 00:04')
  await pass(9_000)
  expect(stage.words()).toMatch(/Happening now.*Offer ended/)
})

describe('a vote', () => {
  // A vote that the room already has is kept as cast; after a timeout the card asks again.
  it.each([
    ['ALREADY_VOTED', 'Thanks for voting · 3 votes'],
    ['TIMEOUT', 'Tap an option to vote'],
  ])('that is refused with %s leaves "%s"', async (code, words) => {
    const onVote = () => Promise.reject(Object.assign(new Error('No'), { code }))
    const stage = showStage({ elements: [poll()], actions: { onVote } })
    await press('Milk')
    expect(stage.words()).toContain(words)
  })

  // Tea moves from the first place to the second and keeps the mark, so the vote follows the
  // option and not its index. Once Tea is gone, the card shows neither a mark nor the invitation
  // to vote.
  it('stays with its answer when the host changes the options', async () => {
    const stage = showStage({ elements: [poll()] })
    await press('Tea')
    stage.show(designed('poll', { options: ['Water', 'Tea', 'Milk'].map((text) => ({ text })) }))
    await pass(0)
    expect(stage.words()).toContain('TeaYour vote')
    stage.show(designed('poll', { options: ['Water', 'Milk'].map((text) => ({ text })) }))
    await pass(0)
    expect(stage.words()).not.toMatch(/Your vote|Tap an option/)
  })

  it('stays when the card returns during its exit, and after a reload, but not for a new showing', async () => {
    const stage = showStage({ elements: [poll()] })
    await press('Milk')
    stage.show()
    // After 200 ms the card is still leaving, so its answer has not been dropped yet.
    await pass(200)
    stage.show(poll())
    await pass(3_000)
    expect(stage.words()).toContain('MilkYour vote33%')
    stage.unmount()

    const before = showStage({ elements: [poll()], memoryKey: 'room:gus' })
    await press('Tea')
    before.unmount()
    const after = showStage({ elements: [poll()], memoryKey: 'room:gus' })
    expect(after.words()).toContain('TeaYour vote67%')
    after.show(poll(START + 1))
    expect(after.words()).toContain('Tap an option to vote')
    await press('Tea')
    const next = poll(START + 1).element
    // Here `startedAt` stays the same, so the changed round alone must reset the vote.
    after.show({ element: { ...next, data: { ...next.data, _pollRound: 'next question' } } })
    expect(after.words()).toContain('Tap an option to vote')
  })
})

it('remembers the answers of a guest who has another name since, but not for the next one', () => {
  const keyOf = (person: { participantId: string; name: string }) =>
    answerMemoryKey({ room: { key: 'demo' }, person })
  const ann = { participantId: 'ann', name: 'Ann' }
  expect(keyOf({ ...ann, name: 'Ann Miller' })).toBe(keyOf(ann))
  expect(keyOf({ participantId: 'bea', name: 'Bea' })).not.toBe(keyOf(ann))
})

// The empty address never reaches the action. The first real one meets the rejection and the
// second is stored, which makes two calls.
it('thanks for a sign-up only once it is stored', async () => {
  const onLeadSubmit = vi
    .fn<() => Promise<void>>()
    .mockRejectedValueOnce(new Error('Down'))
    .mockResolvedValue()
  const onLeadType = vi.fn()
  const stage = showStage({ elements: [designed('lead_capture', {})], actions: { onLeadType, onLeadSubmit } })
  const send = async (value: string) => {
    fireEvent.change(screen.getByLabelText('Email address'), { target: { value } })
    await press('Send it')
    return stage.words()
  }
  expect(await send('')).toContain('Enter your email to sign up.')
  expect(await send('gus@example.com')).toContain("That didn't go through. Try again.")
  expect(onLeadType).toHaveBeenLastCalledWith(expect.anything(), 'gus@example.com')
  expect(await send('gus@example.com')).toContain('Signed up with gus@example.com')
  expect(onLeadType, 'nothing is left to finish').toHaveBeenLastCalledWith(expect.anything(), '')
  expect(onLeadSubmit).toHaveBeenCalledTimes(2)
  await press('Use another address')
  expect(screen.getByLabelText<HTMLInputElement>('Email address').value).toBe('gus@example.com')
  expect(await send('gus.green@example.com')).toContain('Signed up with gus.green@example.com')
})

it('turns the host’s wheel only when the room has the spin, and retries with the same result', async () => {
  const segments = [{ label: 'Mug' }, { label: 'Hat' }]
  const onSpin = vi.fn<NonNullable<LiveElementActions['onSpin']>>()
  const stage = showStage({
    elements: [designed('spin_wheel', { segments })],
    view: 'host',
    awaitServerSpin: true,
    actions: { onSpin },
  })
  await press('Spin')
  // A press while the spin is being confirmed must send nothing, or the count of two calls below
  // would be three.
  await press('Syncing…')
  await pass(8_000)
  expect(stage.words()).toContain("Spin didn't sync with the room.")
  await press('Retry spin')
  const [first, second] = onSpin.mock.calls.map(([, plan]) => plan)
  expect(onSpin).toHaveBeenCalledTimes(2)
  expect(second).toEqual({ ...first, baseSpinId: null })

  // The room's confirmation arrives as shared spin data. After 4.9 s the wheel must not name the
  // winner yet.
  stage.show(designed('spin_wheel', { segments, _spinState: { ...first, startedAt: Date.now() } }))
  await pass(4_900)
  expect(stage.words()).not.toContain('Landed on')
  await pass(9_000)
  expect(stage.find('.hve-wheel-controls')?.textContent).toBe(
    `Landed on ${segments[first?.winnerIndex ?? -1]?.label}Spin again`,
  )
})

// Without a link the host gets a hint but the attendee does not. A sold-out product loses its link
// even though it has an address.
it.each([
  ['attendee', {}, ''],
  ['host', {}, 'No button link'],
  ['attendee', { ctaUrl: 'example.com', inventory: 0 }, 'Sold out'],
] as const)('offers the %s no link to a product with %j', (view, product, words) => {
  const stage = showStage({ elements: [designed('product_showcase', { products: [product] })], view })
  expect(stage.find('a')).toBeNull()
  expect(stage.words()).toContain(words)
})

// A price of 0 is a real price: it must not hide the earlier one.
it('shows what a product did cost when it is free now', async () => {
  const stage = showStage({
    elements: [designed('product_showcase', { products: [{ price: 0, compareAtPrice: 49 }] })],
  })
  await pass(2_000)
  expect(stage.find('.hve-price')?.textContent).toBe('Was $49')
})
