import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { readContract } from '@/elements/records/contract'
import { SignatureSlots } from './SignatureSlots'

it('closes the form of a guest who is signing when the terms change, until they have seen the new ones', () => {
  const slots = (terms: string, name = 'Deal', label = 'For the free month only') => {
    const signatures = { type: 'both', fields: [{ role: 'guest', label }] }
    const data = { name, content: terms, mode: 'interactive', signatures, _documentDigest: terms }
    const contract = readContract(data)
    return <SignatureSlots view={{ contract, onUpdate: vi.fn(), isGuestSigner: true }} onSign={vi.fn()} />
  }
  const { rerender } = render(slots('You owe nothing.'))
  const startSigning = () => fireEvent.click(screen.getByRole('button', { name: 'Sign contract' }))
  const saveButton = () => screen.queryByRole('button', { name: 'Save signature' })
  startSigning()
  rerender(slots('You owe nothing.', 'New name'))
  expect(saveButton()).not.toBeNull()
  rerender(slots('You owe 10,000 EUR.'))
  expect(saveButton()).toBeNull()
  expect(screen.getByRole('alert').textContent).toBe('Review the updated contract before signing.')
  startSigning()
  expect(saveButton()).not.toBeNull()
  expect(screen.queryByRole('alert')).toBeNull()
  rerender(slots('You owe 10,000 EUR.', 'New name', 'For ten years'))
  expect(saveButton()).toBeNull()
})
