/*
 * Renders the banner over a mocked agenda that holds one webinar, and checks the wording of the
 * confirm dialog and who is offered the button to end it. The mocked hook reads status, ownerId
 * and start when it is called, so a test sets them before it renders. The values carry over from
 * one test to the next.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { LiveWebinarBanner } from './LiveWebinarBanner'

let status = 'live'
let ownerId = 'u'
let start = new Date()
// Answers false, so a click asks the question but nothing is marked as ended.
vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog: vi.fn(async () => false) }))
vi.mock('../../access/WorkspaceProvider', () => ({
  useWorkspace: () => ({ user: { id: 'u' }, client: {} }),
}))
vi.mock('../../data/sessions', () => ({
  markSessionEnded: vi.fn(),
  useAgenda: () => ({
    now: new Date(),
    webinarAlerts: [{ id: 'w', title: 'Launch day', status, start, startUrl: '/w', ownerId }],
  }),
}))

afterEach(cleanup)

// Whoever comes late gets into a webinar that runs, whatever its record says.
test.each([
  ['live', 'people can still join it'],
  ['scheduled', 'Registrants can no longer join it'],
])('who marks a %s webinar as ended reads that %s', (given, words) => {
  status = given
  render(<LiveWebinarBanner />, { wrapper: MemoryRouter })
  fireEvent.click(screen.getByRole('button', { name: 'Mark ended' }))
  expect(confirmDialog).toHaveBeenLastCalledWith(
    expect.objectContaining({ description: expect.stringContaining(words) }),
  )
})

test.each([
  ['is live', 'live', -1, true],
  ['is overdue', 'scheduled', -1, true],
  ['is still to come', 'scheduled', 3, false],
])('an admin may end a colleague’s webinar that %s: %s %i %s', (_, given, minutes, isOffered) => {
  // The user is 'u', so 'host' makes this a colleague's webinar. Minutes of -1 put the start
  // 60,000 ms in the past, 3 puts it 180,000 ms ahead.
  ownerId = 'host'
  status = given
  start = new Date(Date.now() + minutes * 60_000)
  render(<LiveWebinarBanner />, { wrapper: MemoryRouter })
  expect(screen.queryByRole('button', { name: 'Mark ended' }) !== null).toBe(isOffered)
})
