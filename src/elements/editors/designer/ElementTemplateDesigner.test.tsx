/*
 * Checks the designer from the outside, with a faked API and a faked confirm dialog: typed work is
 * not lost without a question, and a poll's results show totals but no voter names.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import ElementTemplateDesigner from './ElementTemplateDesigner'

// Vitest hoists this call above the imports, so the designer gets the fake too, and each test
// decides the answer.
vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog: vi.fn<() => Promise<boolean>>() }))
afterEach(cleanup)

it('asks before a typed question is thrown away', async () => {
  fakeApi({ '*': () => [] })
  const onClose = vi.fn<() => void>()
  const poll = { id: 'p', type: 'poll', name: 'Tea', data: { design: { v: 2 }, question: 'Tea?' } }
  const props = { type: 'poll', element: poll, isSaving: false, initialBrandKitId: null, onClose } as const
  render(<ElementTemplateDesigner {...props} onSave={async () => {}} />, { wrapper: WithQueries })
  // The event bubbles up to the dialog's onInput handler, which is how the designer learns of
  // typed work.
  fireEvent.input(screen.getAllByRole('textbox')[0]!, { target: { value: 'Coffee?' } })
  // Refusal comes first, because the dialog must stay open for the second click. The close count
  // is 0 after the refusal and 1 after the consent.
  for (const mayDiscard of [false, true]) {
    vi.mocked(confirmDialog).mockResolvedValueOnce(mayDiscard)
    await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Cancel' })))
    expect(onClose).toHaveBeenCalledTimes(mayDiscard ? 1 : 0)
  }
})

it('shows the sums of a stored poll, and no names', async () => {
  const results = {
    question: 'Tea?',
    totalVotes: 1,
    sessionCount: 1,
    options: [{ text: 'Yes', votes: 1 }],
    voters: [{ participantName: 'Gus', answers: ['Yes'] }],
  }
  fakeApi({ 'GET /polls/p/results-summary': () => ({ data: results }), '*': () => [] })
  const poll = { id: 'p', type: 'poll', name: 'Tea', data: { design: { v: 2 }, question: 'Tea?' } }
  const props = { type: 'poll', element: poll, isSaving: false, initialBrandKitId: null } as const
  render(<ElementTemplateDesigner {...props} onClose={() => {}} onSave={async () => {}} />, {
    wrapper: WithQueries,
  })
  // One vote of one makes 100%. Waiting for it proves the results are on screen; before that, the
  // missing name would prove nothing.
  await screen.findByText('1 · 100%')
  expect(screen.queryByText('Gus')).toBeNull()
})
