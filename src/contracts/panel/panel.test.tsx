import { useQueryClient } from '@tanstack/react-query'
import { act, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { WithQueries } from '@/lib/testing/WithQueries'
import type { ContractManagerApi } from '../core/api/createContractManagerApi'
import { EmailSigningView } from './EmailSigningView'
import { ManagerPanel } from './ManagerPanel'
import { useIsTeamSigner } from './TeamSigningView'
import { useAvailability } from './useAvailability'

vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog: vi.fn(async () => false) }))
vi.mock('../host-signing/HostSignDialog', () => ({ HostSignDialog: () => 'Your signature is recorded' }))
afterEach(() => void vi.useRealTimers())

const [ONE, OTHER] = ['a'.repeat(24), 'b'.repeat(24)]

it('takes a launch before an edit, and ignores the receipt of a form that is gone', () => {
  const panel = new ManagerPanel()
  panel.follow({ launchTemplateId: ONE, editTemplateId: OTHER })
  const { work } = panel.state.get()
  expect(panel.state.get()).toMatchObject({ isOpen: true, work: { templateId: ONE }, editorRequest: null })
  panel.prepareSend(OTHER)
  expect(panel.finish(work, { created: 1, failed: 0 })).toBe(false)
  expect(panel.state.get()).toMatchObject({ work: { templateId: OTHER }, receipt: null })
})

it('sends once and stays as it is meanwhile; it asks before it closes what was changed, and only that', async () => {
  const panel = new ManagerPanel()
  panel.follow({ launchTemplateId: ONE })
  panel.state.patch({ isDirty: true })
  let answer = () => {}
  const sending = panel.whileSending(() => new Promise<void>((resolve) => (answer = resolve)))
  await expect(panel.whileSending(vi.fn())).rejects.toMatchObject({ code: 'send_in_progress' })
  await panel.close()
  panel.backToLibrary()
  panel.follow({ create: true })
  expect(confirmDialog).not.toHaveBeenCalled()
  answer()
  await sending
  await panel.close()
  expect(confirmDialog).toHaveBeenCalledOnce()
  expect(panel.state.get()).toMatchObject({ isOpen: true, work: { templateId: ONE } })

  panel.prepareSend(OTHER)
  await panel.close()
  expect(confirmDialog).toHaveBeenCalledOnce()
  expect(panel.state.get().isOpen).toBe(false)
})

it.each([
  ['in a live session, where the host would lose the lead', true, 3, ONE],
  ['elsewhere only when asked to', false, 1, null],
])('repeats a failed check %s', async (_, isLive, requests, accountId) => {
  vi.useFakeTimers()
  const availability = vi
    .fn()
    .mockRejectedValueOnce(new Error('down'))
    .mockRejectedValueOnce(new Error('down'))
    .mockResolvedValue({ available: true, canManage: true, accountId: ONE })
  const account = { scope: 's', manager: { availability } }
  const { result } = renderHook(() => useAvailability(account, { isLive, isOpen: false }), {
    wrapper: WithQueries,
  })
  await act(() => vi.advanceTimersByTimeAsync(60_000))
  expect(availability).toHaveBeenCalledTimes(requests)
  expect(result.current).toMatchObject({ accountId, isFetched: true })
})

it('asks again whether somebody is a team signer, after 1.5 s and then twice as long', async () => {
  vi.useFakeTimers()
  const listTeamCopies = vi
    .fn()
    .mockRejectedValueOnce(new Error('down'))
    .mockRejectedValueOnce(new Error('down'))
  listTeamCopies.mockResolvedValue({ items: [{ groupId: 'live:1' }] })
  const api = { listTeamCopies }
  const { result } = renderHook(() => useIsTeamSigner(api, { roomId: 'r', sessionId: 's' }, 'live:1'), {
    wrapper: WithQueries,
  })
  await act(() => vi.advanceTimersByTimeAsync(4499))
  expect(result.current).toBe(false)
  await act(() => vi.advanceTimersByTimeAsync(2))
  expect(result.current).toBe(true)
})

it('tells whoever opens their invitation without a connection nothing about the contract, and asks again', async () => {
  const getHostSignEligibility = vi.fn().mockRejectedValueOnce(new TypeError('Failed to fetch'))
  getHostSignEligibility.mockResolvedValue({ canSign: false, reason: 'already_signed' })
  render(
    <MemoryRouter initialEntries={[`/?contractAction=sign&contractCopy=${ONE}`]}>
      <EmailSigningView
        api={{ getHostSignEligibility } as Partial<ContractManagerApi> as ContractManagerApi}
      />
    </MemoryRouter>,
    { wrapper: WithQueries },
  )
  await screen.findByText('This contract could not be opened for signing. Try again.')
  fireEvent.click(screen.getByText('Try again'))
  await screen.findByText(/It may already be signed/)
})

it('tells whoever opens their invitation that a colleague who has yet to sign has left', async () => {
  const getHostSignEligibility = vi.fn().mockResolvedValue({ canSign: false, reason: 'signer_has_left' })
  const api = { getHostSignEligibility } as Partial<ContractManagerApi> as ContractManagerApi
  render(
    <MemoryRouter initialEntries={[`/?contractAction=sign&contractCopy=${ONE}`]}>
      <EmailSigningView api={api} />
    </MemoryRouter>,
    { wrapper: WithQueries },
  )
  await screen.findByText(/has left your team, so it can’t be completed/)
})

it('leaves a signature confirmed when the page reads everything again', async () => {
  const getHostSignEligibility = vi.fn().mockResolvedValue({ canSign: false, reason: 'already_signed' })
  getHostSignEligibility.mockResolvedValueOnce({ canSign: true, revision: 1, reason: null })
  let readAllAgain = async () => {}
  function Page() {
    const cache = useQueryClient()
    readAllAgain = async () => {
      await cache.invalidateQueries()
      await wait(10)
    }
    const api = { getHostSignEligibility } as Partial<ContractManagerApi> as ContractManagerApi
    return <EmailSigningView api={api} />
  }
  render(
    <MemoryRouter initialEntries={[`/?contractAction=sign&contractCopy=${ONE}`]}>
      <Page />
    </MemoryRouter>,
    { wrapper: WithQueries },
  )
  await screen.findByText('Your signature is recorded')
  await act(() => readAllAgain())
  expect(screen.getByText('Your signature is recorded')).toBeTruthy()
})
