/*
 * Checks signing through rendered components: when the button is enabled, when an open form closes
 * because the contract changed, what a signer is recorded as having seen, and how a drawing that
 * is absent from the record gets loaded. The PDF viewer is replaced by a stub that records its
 * props, so a test plays the viewer's part by calling onLoaded or onError. Rerendering with other
 * contract data stands for updates that arrive while somebody signs.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { PdfCanvasViewerProps } from '@/components/pdf/PdfCanvasViewer'
import { heldElements } from '@/elements/layer/dismissals'
import { readContract } from '@/elements/records/contract'
import { apiClient } from '@/lib/api/apiClient'
import { WithQueries } from '@/lib/testing/WithQueries'
import { ContractStageRenderer } from '../card/ContractStageRenderer'
import { SignatureSlots } from './SignatureSlots'

/**
 * Mock factories are hoisted above the imports, so the object that this one shares with the tests
 * has to be hoisted too. It is not reset between tests.
 */
const viewer = vi.hoisted(() => ({ props: {} as PdfCanvasViewerProps, opened: 0 }))
vi.mock('@/components/pdf/PdfCanvasViewer', async () => {
  const { useState } = await import('react')
  return {
    PdfCanvasViewer(props: PdfCanvasViewerProps) {
      viewer.props = props
      // A state initializer runs once for each mounted instance, so this counts how often a viewer
      // was opened and not how often it rendered.
      useState(() => (viewer.opened += 1))
      return null
    },
  }
})

afterEach(cleanup)

it('lets nobody sign a document before it is on the screen', () => {
  const contract = { name: 'Deal', mode: 'interactive', file_url: 'https://files.example/deal.pdf' }
  render(<ContractStageRenderer contract={contract} onUpdate={vi.fn()} isGuestSigner />)
  const button = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Sign contract' })
  expect(button().disabled).toBe(true)
  act(() => viewer.props.onError?.('Failed to load'))
  expect(button().disabled).toBe(true)
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  // Trying again mounts a second viewer, hence 2, and the button waits for that one to report that
  // it has loaded.
  expect([viewer.opened, button().disabled]).toEqual([2, true])
  act(() => viewer.props.onLoaded?.(1))
  expect(button().disabled).toBe(false)
})

it('closes the form of a guest who is signing when the terms change, until they have seen the new ones', () => {
  // The terms serve as both content and digest, so another text changes the digest while another
  // name leaves it as it was.
  const slots = (terms: string, name = 'Deal', label = 'For the free month only') => {
    const signatures = { type: 'both', fields: [{ role: 'guest', label }] }
    const data = { name, content: terms, mode: 'interactive', signatures, _documentDigest: terms }
    const contract = readContract(data)
    return (
      <SignatureSlots
        view={{ contract, onUpdate: vi.fn(), isGuestSigner: true }}
        onSign={vi.fn()}
        isDocumentShown
      />
    )
  }
  const { rerender } = render(slots('You owe nothing.'))
  const startSigning = () => fireEvent.click(screen.getByRole('button', { name: 'Sign contract' }))
  const saveButton = () => screen.queryByRole('button', { name: 'Save signature' })
  startSigning()
  // A new name touches neither the digest nor the guest's label, so the form stays open.
  rerender(slots('You owe nothing.', 'New name'))
  expect(saveButton()).not.toBeNull()
  expect(heldElements.get(), 'no later element covers the form').toHaveLength(1)
  rerender(slots('You owe 10,000 EUR.'))
  expect(saveButton()).toBeNull()
  expect(screen.getByRole('alert').textContent).toBe('Review the updated contract before signing.')
  startSigning()
  expect(saveButton()).not.toBeNull()
  expect(screen.queryByRole('alert')).toBeNull()
  // Now the digest stays the same and the label of the guest's own line changes, which has to
  // close the form as well.
  rerender(slots('You owe 10,000 EUR.', 'New name', 'For ten years'))
  expect(saveButton()).toBeNull()
})

it('has a signer read a signature that was replaced, and says which one came while they signed', async () => {
  // Builds a stored signature whose data is simply the signer's name, like a typed one. The last
  // argument adds fields such as seen_signature.
  const of = (party: string, user_name: string, signed_at: string, more = {}) => ({
    party,
    user_name,
    signature_data: user_name,
    signed_at,
    ...more,
  })
  const onSign = vi.fn(async () => true)
  const slots = (...signatures: object[]) => {
    const contract = readContract({ name: 'Deal', mode: 'interactive', signatures })
    return (
      <SignatureSlots
        view={{ contract, onUpdate: vi.fn(), isGuestSigner: true }}
        onSign={onSign}
        isDocumentShown
      />
    )
  }
  const [first, second] = ['2037-01-01T10:00:00.000Z', '2037-01-01T10:01:00.000Z']
  const { rerender } = render(slots())
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
  press('Sign contract')
  // The host signs while the guest's form is open. The guest had seen no signature when they
  // opened it, so the form stays and the mark is sent with an empty seen.
  rerender(slots(of('host', 'Hana', first)))
  fireEvent.mouseDown(screen.getByRole('tab', { name: 'Type Name' }))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Gus' } })
  press('Save signature')
  // Opening the form again records the host's signature of 10:00 as seen. The one of 10:01 that
  // follows is therefore a replacement and calls for another review.
  fireEvent.click(await screen.findByRole('button', { name: 'Sign contract' }))
  expect(onSign).toHaveBeenCalledWith('participant', { method: 'typed', data: 'Gus', seen: '' })
  rerender(slots(of('host', 'Hana, for 10,000 EUR', second)))
  expect(screen.getByRole('alert').textContent).toBe('Review the updated contract before signing.')
  // An empty seen_signature next to an existing signature of the host is what makes the slot name
  // Hana as not seen.
  const own = of('participant', 'Gus', second, { seen_signature: '' })
  rerender(slots(of('host', 'Hana', second), own))
  expect(screen.getByText('Signed before seeing the signature of Hana')).toBeTruthy()
})

it('reads a drawing that the list of a library has left out, or says that it could not', async () => {
  const signature = { party: 'host', user_name: 'Hana', signed_at: '2037-01-01T10:00:00.000Z' }
  // The contract that is rendered has the signature with empty data, while the mocked read returns
  // the same signature with its drawing.
  const data = (signature_data: string) => ({ signatures: [{ ...signature, signature_data }] })
  const drawing = 'data:image/png;base64,AAAA'
  const read = vi.spyOn(apiClient.entities.Element, 'get').mockResolvedValue({ data: data(drawing) })
  const open = () =>
    render(
      <WithQueries>
        <ContractStageRenderer contract={{ ...data(''), id: 'nda', name: 'Deal' }} isPreview />
      </WithQueries>,
    )
  const { unmount } = open()
  expect((await screen.findByRole('img', { name: 'Host signature' })).getAttribute('src')).toBe(drawing)
  expect(read).toHaveBeenCalledWith('nda')
  unmount()
  read.mockRejectedValue(new Error('offline'))
  open()
  expect((await screen.findByRole('alert')).textContent).toContain('could not be shown')
})
