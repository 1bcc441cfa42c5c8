/*
 * Renders one expanded ticket with two attachments and checks which of them become links and how
 * the status button is named.
 */
import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { StaffTicket } from '@protocol/staff'
import { SupportTicketRow } from './SupportTicketRow'

it('links only to attachments that are web addresses, and shows its status without the sense mark', () => {
  const attachments = [
    { url: 'javascript:alert(1)', fileName: 'trap.png' },
    { url: 'https://example.com/echo.png', fileName: 'echo.png' },
  ]
  // The cast allows a ticket with just a few fields; the others are undefined when the row reads
  // them.
  const ticket = { status: 'open', category: 'other', adminNotes: [], attachments } as unknown as StaffTicket
  const handlers = { onToggle: () => {}, onSelectUser: () => {}, onType: () => {} }
  render(<SupportTicketRow ticket={ticket} isExpanded note="" {...handlers} />)
  // An anchor without an href has no link role, so the refused attachment drops out of this list
  // although its name is still drawn.
  expect(screen.getAllByRole('link').map((link) => link.textContent)).toEqual(['echo.png'])
  expect(screen.getByRole('button', { name: 'Open' })).toBeTruthy()
})
