/*
 * Checks the attendee's contract requests and the stage component against a faked API. The first
 * table calls the proposal request directly and expects a rejection with the right sentence. The
 * second renders the component with a session and a query client, closes the contract and looks at
 * whether it can be opened again.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import type { OpenViewerSession } from '../../join/OpenViewerSession'
import { ViewerSessionContext } from '../useViewerSession'
import { sendViewerContractProposal } from './viewerContracts'
import ViewerContractStage from './ViewerContractStage'

afterEach(cleanup)

/**
 * The identity that both tables share; the component test adds a name to it.
 */
const SEAT = { roomId: 'show', webinarId: '', viewerSessionId: 'seat', email: '' }
const UNCONFIRMED = 'Delivery was not confirmed. Please retry the same proposal.'

// The first two rows carry their sentence in `error` and in `message`, so both fields are covered.
// The last two have no sentence from the server and must fall back to the unconfirmed text.
it.each([
  ['a refusal', () => refusal(403, { error: 'Not yours.' }), 'Not yours.'],
  ['a good status that says no', () => ({ ok: false, message: 'Too late.' }), 'Too late.'],
  ['an answer that says nothing', () => ({}), UNCONFIRMED],
  ['no answer', () => Promise.reject(new TypeError('Failed to fetch')), UNCONFIRMED],
])('does not count a proposal as sent after %s', async (_, answer, sentence) => {
  fakeApi({ 'POST /agora/meeting-state/show/contract-proposal': answer })
  const proposal = { contractId: 'nda', message: 'Two years', requestId: 'first' }
  await expect(sendViewerContractProposal(SEAT, proposal)).rejects.toThrow(sentence)
})

// The flag serves as both the permission and the expected result. `canPropose` stays false, so
// that signing alone decides whether the opener appears.
it.each([
  ['can be opened again by an attendee who may still sign it', true],
  ['stays away from others', false],
])('once closed, it %s', async (_, canSign) => {
  const contract = { id: 'nda', data: { name: 'NDA' }, canSign, canPropose: false }
  fakeApi({ 'GET /agora/meeting-state/show/contracts': () => ({ contract }) })
  const viewer = { attendee: { ...SEAT, name: 'Gus' } } as unknown as OpenViewerSession
  const element = { id: 'nda', type: 'contract', data: {} }
  render(
    <ViewerSessionContext value={viewer}>
      <ViewerContractStage element={element} />
    </ViewerSessionContext>,
    { wrapper: WithQueries },
  )
  // The contract arrives through a query, so the button has to be awaited. The checks after it can
  // be immediate.
  fireEvent.click(await screen.findByRole('button', { name: 'Close contract' }))
  expect(screen.queryByText('NDA')).toBeNull()
  const opener = screen.queryByRole('button', { name: 'Open contract' })
  expect(opener !== null).toBe(canSign)
  // With `canSign` false there is no opener to click, and the last check then proves that the
  // contract stays hidden.
  if (opener) fireEvent.click(opener)
  expect(screen.queryByText('NDA') !== null).toBe(canSign)
})
