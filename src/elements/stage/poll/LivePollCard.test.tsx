/*
 * Checks the poll rules as plain functions, and voting through the rendered card. The card tests
 * press buttons by their accessible names, so the wording of the submit button is checked along
 * the way.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { translate } from '@/lib/language/translate'
import { LivePollCard } from './LivePollCard'
import { showsPollResults, tallyPoll } from './pollCardRules'

/**
 * The async act lets the promise of a vote settle and its state reach the page before the next
 * step.
 */
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))

beforeEach(() => void Object.assign(Element.prototype, { animate: () => ({ cancel() {} }) }))
afterEach(cleanup)

it.each([
  [{ isHost: true }, {}, true],
  [{ isHost: true, isPreview: true }, {}, false],
  [{}, { show_immediately: true }, false],
  [{ hasVoted: true }, { show_immediately: true }, true],
  [{}, { show_after_voting: true }, false],
  [{ hasVoted: true }, { show_after_voting: true }, true],
  [{ hasVoted: true }, {}, false],
  [{ isRecorderMode: true }, { show_immediately: true }, true],
  [{ isRecorderMode: true }, { show_immediately: true, hide_until_closed: true }, false],
])('shows results to %j with %j: %s', (viewer, settings, shows) => {
  // Each row names only what differs from an attendee who has not voted.
  const attendee = { isHost: false, isPreview: false, isRecorderMode: false, hasVoted: false }
  expect(showsPollResults({ results_settings: settings }, { ...attendee, ...viewer })).toBe(shows)
})

it('counts stars, and sample votes where a poll asks for them', () => {
  const options = [5, 0, 0, 0, 2].map((votes) => ({ votes }))
  // A maximum of 12 is cut to 10 stars. Five votes for one star and two for five stars make 15
  // stars over 7 votes, shown as 2.1.
  const rating = tallyPoll({ poll_type: 'rating', rating_settings: { max_value: 12 }, options }, translate)
  expect([rating.options.length, rating.total, rating.average]).toEqual([10, 7, '2.1'])
  // Without options the poll gets two default ones, whose sample votes of 42 and 28 are 60% and
  // 40% of 70.
  expect(tallyPoll({ preview_results: true }, translate).options.map(({ share }) => share)).toEqual([60, 40])
})

it('sends ticks in their order, and keeps them when the vote fails', async () => {
  // The first vote is refused and later ones succeed.
  const onVote = vi.fn<() => Promise<void>>().mockRejectedValueOnce(new Error('Lost')).mockResolvedValue()
  const poll = { poll_type: 'multiple_answer', options: ['A', 'B', 'C'].map((text) => ({ text })) }
  render(<LivePollCard poll={poll} isHost={false} onVote={onVote} />)
  for (const name of ['C', 'A', 'Submit 2 votes']) await press(name)
  expect(screen.getByRole('alert').textContent).toBe('Vote failed to send. Tap an option to try again.')
  await press('Submit 2 votes')
  // C was ticked before A, hence 2 before 0. The second call is the same, so the refusal cleared
  // nothing.
  expect(onVote.mock.calls).toEqual([[[2, 0]], [[2, 0]]])
  expect(screen.getByRole('status').textContent).toBe('Thank you for voting!')
})

it('keeps what somebody has ticked while the host changes the options', async () => {
  const onVote = vi.fn(() => Promise.resolve())
  const cardWith = (...options: string[]) => (
    <LivePollCard
      poll={{ poll_type: 'multiple_answer', options: options.map((text) => ({ text })) }}
      isHost={false}
      onVote={onVote}
    />
  )
  const { rerender } = render(cardWith('Ham', 'Egg', 'Corn'))
  for (const name of ['Egg', 'Corn']) await press(name)
  // Egg moves from index 1 to 0 and Corn disappears, so one tick is left and it must be sent with
  // the new index.
  rerender(cardWith('Egg', 'Olive'))
  await press('Submit vote')
  expect(onVote.mock.calls).toEqual([[[0]]])
})
