import { expect, it } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { sendViewerContractProposal } from './viewerContracts'

const SEAT = { roomId: 'show', webinarId: '', viewerSessionId: 'seat', email: '' }
const UNCONFIRMED = 'Delivery was not confirmed. Please retry the same proposal.'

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
