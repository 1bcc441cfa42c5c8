/*
 * Runs `ContractDesk` against a fake API and checks three traces of sending to a provider or
 * syncing from it: the requests made, the records saved and the toasts shown. `openDesk` builds a
 * fresh desk whose `onUpdate` collects the records, so their order shows which step was reached.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type ContractElement, readContract } from '@/elements/records/contract'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { ContractDesk } from '../full-view/ContractDesk'

// Keeps the real module but turns its exports into spies, so that a test can switch the feature on
// or off.
vi.mock('@/lib/settings/features', { spy: true })

const PROVIDER = '/contract/e-sign/docusign'
/**
 * `as const` keeps 'daily' as a literal, which `ESignOptions` demands.
 */
const OPTIONS = { message: '', expiresIn: 7, reminderEnabled: true, reminderFrequency: 'daily' } as const

// The `void` matters: Vitest treats a function returned from this hook as a cleanup, and
// `mockReturnValue` returns the mock, which is a function.
beforeEach(() => void vi.mocked(isBuildFeatureEnabled).mockReturnValue(true))
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * The argument is spread last, so a test can add an `envelope_id` or override the provider.
 */
function openDesk(integration = {}) {
  const saved: ContractElement[] = []
  const contract = readContract({
    id: 'c1',
    content: 'Terms',
    integration: { provider: 'docusign', ...integration },
  })
  const desk = new ContractDesk({ contract, onUpdate: async (record) => void saved.push(record) })
  return {
    desk,
    saved,
    send: () =>
      desk.sendToESignProvider([{ name: 'Gus', email: 'gus@example.com', role: 'signer' }], OPTIONS),
    toasts: collectToasts(),
  }
}

it('asks and stores nothing while the switch is off, and says so', async () => {
  vi.mocked(isBuildFeatureEnabled).mockReturnValue(false)
  const sent = fakeApi({})
  const { send, saved, toasts } = openDesk()
  await send()
  // The switch is checked before the first store, hence neither a request nor a record.
  expect([sent, saved]).toEqual([[], []])
  expect(toasts.titles()).toEqual(['DocuSign backend e-signature provider is not connected yet.'])
})

it('leaves a contract unsent when the provider refuses, and gives the reason', async () => {
  fakeApi({ [`POST ${PROVIDER}/send`]: () => refusal(501, { message: 'No provider.' }) })
  const { send, saved, toasts } = openDesk()
  await send()
  // The single record is the one stored before sending; a refusal must not add a second one with a
  // status.
  expect(saved.map(({ status }) => status)).toEqual([undefined])
  expect(toasts.titles()).toEqual(['Failed to send to DocuSign: No provider.'])
})

it('sends a contract without its text, and keeps the id that the provider gave it', async () => {
  const sent = fakeApi({ [`POST ${PROVIDER}/send`]: () => ({ success: true, document_id: 'd1' }) })
  const { send, saved } = openDesk()
  await send()
  expect(sent[0]?.body).not.toHaveProperty('contract.content')
  expect(saved.at(-1)).toMatchObject({
    content: 'Terms',
    status: 'pending',
    integration: { envelope_id: 'd1' },
  })
})

// A success without a file address counts as a failure, like the third case. The record then seen
// last is the one stored before the download, which has no status.
it.each([
  [{ success: true, file_url: 'https://files.example/signed.pdf' }, 'completed'],
  [{ success: true }, undefined],
  [{ success: false }, undefined],
])('after the signed document was answered with %j, the status is %s', async (answer, status) => {
  fakeApi({ [`GET ${PROVIDER}/envelopes/e1/document`]: () => answer, [`POST ${PROVIDER}/sync`]: () => ({}) })
  const { desk, saved, toasts } = openDesk({ envelope_id: 'e1' })
  await desk.syncProviderSignedDocument()
  expect(saved.at(-1)?.status).toBe(status)
  expect(toasts.shown.filter(({ isError }) => isError)).toHaveLength(status ? 0 : 1)
})
