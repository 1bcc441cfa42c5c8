/*
 * Drives the whole recipient page against a fake signing service, finding elements as a signer
 * would, by their labels and buttons. The document viewer is replaced by a button, so each test
 * decides when the first page counts as drawn.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { unsavedWork } from '@/lib/guards/unsavedWork'
import { contractsError } from '../../core/client/errors'
import { createLiveSigningSession } from '../session/createSigningSession'
import { fakeSigning, viewOf } from '../testing/fakeSigning'
// Loaded ahead, so that the test does not wait for it.
import './CopyScreen'
import { RecipientPage } from './RecipientPage'

vi.mock('../../core/viewer/ContractDocumentViewer', () => ({
  ContractDocumentViewer: ({ onPagePainted }: { onPagePainted: () => void }) => (
    <button onClick={onPagePainted}>Draw the first page</button>
  ),
}))
afterEach(cleanup)

/**
 * Waits for the button to appear before clicking, so steps can follow each other without separate
 * waits.
 */
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

it('asks a participant for their address, and offers signing only once the document shows', async () => {
  // The recipients start without an address, which is what makes the page ask for one.
  const { setup, service, liveApi } = fakeSigning({
    amendments: 'Rent is due on the 5th.',
    recipients: viewOf().recipients.map((recipient) => ({ ...recipient, email: null })),
  })
  // Changes the view the fake service holds, as a real save would, so that the page finds the
  // address there afterwards.
  const saveRecipientEmail = async () => {
    service.view = { ...service.view, recipients: viewOf().recipients }
    return { email: 'ada@example.com' }
  }
  const api = { ...liveApi, saveRecipientEmail }
  render(<RecipientPage setup={{ ...setup, api, createSession: createLiveSigningSession }} />)

  await userEvent.type(
    await screen.findByLabelText('Enter your email to receive your copy'),
    'ada@example.com{Enter}',
  )
  await screen.findByText('Rent is due on the 5th.')
  // The contract's text is already on the page here, so this shows that Sign is held back by the
  // undrawn document and not by loading.
  expect(screen.queryByRole('button', { name: 'Sign' })).toBeNull()
  await press('Draw the first page')
  await press('Sign')
  // The address saved before signing is filled into the dialog and can still be edited.
  expect(screen.getByLabelText('Email')).toMatchObject({ value: 'ada@example.com', readOnly: false })
})

// The first row lets a code of 1 second run out while the test waits; the second has 130 seconds
// left, which the page words as 2 minutes.
it.each([
  [1, 'That code has expired. Request a new one.'],
  [130, 'to a•••@example.com. It works once and expires in 2 minutes.'],
])('says how long a code still works that was mailed before: %d s', async (expiresInSeconds, sentence) => {
  // Gives the page a Worker it can construct and listen to but which never answers. The stub is
  // undone when the test ends, so later tests do not see it.
  vi.stubGlobal('Worker', EventTarget)
  onTestFinished(() => void vi.unstubAllGlobals())
  const { api, setup } = fakeSigning()
  // Refusing the view with this code sends the page to the code screen instead of the copy.
  api.getRecipientView.mockRejectedValue(contractsError('code_verification_required', 401))
  // A code that was already sent comes with the intro, so the page can tell its remaining time
  // without requesting a new one.
  const getSignerIntro = async () => ({
    contractName: 'Lease',
    senderName: 'Hana',
    senderCompany: '',
    brandColor: '#112233',
    maskedEmail: 'a•••@example.com',
    sentCode: { expiresInSeconds, resendAfterSeconds: 0 },
  })
  render(<RecipientPage setup={{ ...setup, api: { ...api, getSignerIntro } }} />, { wrapper: MemoryRouter })
  await screen.findByLabelText('6-digit code')
  // Waits up to 5 seconds, because the first row's sentence is true only after its second has
  // passed. The whole body's text is searched, since the sentence may be spread over several
  // elements.
  await vi.waitFor(() => expect(document.body.textContent).toContain(sentence), 5_000)
})

it('asks before its page is left once a signer has entered something, also while they read the contract again', async () => {
  render(<RecipientPage setup={fakeSigning().setup} />, { wrapper: MemoryRouter })
  await press('Draw the first page')
  await press('Sign')
  const name = screen.getByLabelText(/name/i)
  // Opening the dialog alone must not count as unsaved work; typing does, and cancelling the
  // dialog must not clear it.
  expect(unsavedWork.size).toBe(0)
  await userEvent.type(name, 'Ada')
  await press('Cancel')
  expect(unsavedWork.size).toBe(1)
})
