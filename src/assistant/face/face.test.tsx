/*
 * Tests the go-ahead card by what the page shows, and the assistant's wording by calling its
 * functions directly. Send states live in a module, by `confirmId`, and `cleanup` doesn't clear
 * them, so each test uses ids of its own. The tests about deadlines run on fake timers, which also
 * drive `Date.now`, so those must be on before a card is made.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { OxaCard } from '@protocol/oxa/records'
import { translate } from '@/lib/language/translate'
import { recordServerClockSample } from '@/realtime/room/socket/serverClock'
import { useWaitingCard } from '../live/island/goAhead'
import { OxaConfirmCard } from './OxaConfirmCard'
import { translateOxaLine } from './oxaLines'
import { oxaStatusWord } from './oxaMoods'
import { workspaceEditErrorText } from './oxaRefusals'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const waiting = (confirmId: string): OxaCard => ({
  type: 'confirm',
  confirmId,
  status: 'pending',
  expiresAt: Date.now() + 60_000,
})
const accept = async () => ({ ok: true })
/**
 * Clicks the first card's button only. The async `act` lets the decision's promise settle before
 * the test goes on.
 */
const confirm = () =>
  act(async () => void fireEvent.click(screen.getAllByText('Yes, do it')[0] as HTMLElement))
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))

test('a card runs out at its time, or 45 s later once it was answered; it never says done by itself', async () => {
  vi.useFakeTimers()
  render(
    ['answered', 'ignored'].map((id) => <OxaConfirmCard key={id} card={waiting(id)} onDecide={accept} />),
  )
  await confirm()
  // At 61 s the ignored card is past its 60 s. The answered one holds until 60 + 45 = 105 s, which
  // the next step, to 106 s, passes.
  pass(61_000)
  screen.getByText('Working on it…')
  screen.getByText('Not answered in time')
  pass(45_000)
  expect(screen.getAllByText('Not answered in time')).toHaveLength(2)
})

test('a host whose clock is two minutes fast can still say yes', () => {
  vi.useFakeTimers()
  const serverNow = Date.now() - 120_000
  // By the page's own clock this card ran out a minute ago; by the server's it has 60 s left, and
  // still 10 s after the step below.
  recordServerClockSample(serverNow)
  const Island = () => useWaitingCard(card) && 'On the stage'
  const card = { ...waiting('fast'), expiresAt: serverNow + 60_000 }
  render([<OxaConfirmCard key="card" card={card} onDecide={accept} />, <Island key="island" />])
  pass(50_000)
  screen.getByText('Yes, do it')
  screen.getByText('On the stage')
  recordServerClockSample(Date.now())
})

test('a decision that did not arrive can be made again', async () => {
  // `decideOnCard` turns the rejection into an error state without a message, so the card shows
  // its own sentence.
  render(<OxaConfirmCard card={waiting('lost')} onDecide={() => Promise.reject(new Error('offline'))} />)
  await confirm()
  expect(screen.getByRole('alert').textContent).toBe("That didn't go through. Try again.")
  screen.getByText('Yes, do it')
})

test('a stale copy of a card shows the outcome that another copy has learnt', () => {
  const resultLine = { text: 'Muted {count} people', vars: { count: 3 } }
  render(<OxaConfirmCard card={waiting('twice')} onDecide={accept} />)
  render(<OxaConfirmCard card={{ ...waiting('twice'), status: 'done', resultLine }} onDecide={accept} />)
  expect(screen.getAllByText('Muted 3 people')).toHaveLength(2)
  expect(screen.queryByText('Yes, do it')).toBeNull()
})

test('her words', () => {
  const states = [
    { deaf: true },
    { deaf: true, mood: 'thinking' },
    { paused: true, mood: 'working' },
    { mood: 'toString' },
    { mood: 'idle', guestsApart: true },
  ]
  // Being deaf changes the word only when the mood is idle, a pause hides "working", and
  // "toString" is no mood, so it counts as idle.
  expect(states.map(oxaStatusWord)).toEqual([
    'Reading chat',
    'Thinking',
    'Paused',
    'Taking notes',
    'Listening in the main room',
  ])
  // The action is filled in first, giving "mute Gus", and then goes into the sentence.
  const line = { text: 'Shall I {action}?', vars: { action: 'mute {name}', name: 'Gus' } }
  expect(translateOxaLine(line, translate)).toBe('Shall I mute Gus?')
  expect(
    [{ ok: true }, { error: 'nothing_changed' }, { code: 'oxa_left' }, {}].map(workspaceEditErrorText),
  ).toEqual([null, null, 'Oxa has left the room.', "That change didn't save. Try again."])
})
