import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { LiveWebinarBanner } from './LiveWebinarBanner'

let status = 'live'
vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog: vi.fn(async () => false) }))
vi.mock('../../access/WorkspaceProvider', () => ({
  useWorkspace: () => ({ user: { id: 'u' }, client: {} }),
}))
vi.mock('../../data/sessions', () => ({
  markSessionEnded: vi.fn(),
  useAgenda: () => ({
    now: new Date(),
    webinarAlerts: [
      { id: 'w', title: 'Launch day', status, start: new Date(), startUrl: '/w', ownerId: 'u' },
    ],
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
