import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import { LiveContractLaunch } from './LiveContractLaunch'

vi.mock('../../pickers/HostTeamRolePicker', () => ({ HostTeamRolePicker: () => null }))

const TEMPLATE = {
  templateId: 't',
  templateRevision: 3,
  name: 'Lease',
  expiresAt: '2020-01-01T00:00:00Z',
  recipients: ['Tenant', 'Guarantor'].map((name) => ({ roleId: name, name, kind: 'signer' })),
}

it('repeats an unanswered launch under its key, and takes a new key for other wishes', async () => {
  const launch = vi.fn<LiveContractsClient['launch']>(() => Promise.reject(new TypeError('Failed to fetch')))
  const adapters = { getTemplate: async () => TEMPLATE as never }
  const onChanged = vi.fn()
  render(
    <LiveContractLaunch
      templateId="t"
      {...{ adapters, liveApi: { launch } }}
      onClose={vi.fn()}
      onSent={vi.fn()}
      onBusy={vi.fn()}
      onChanged={onChanged}
    />,
  )
  const role = await screen.findByLabelText('Participant role')
  const button = screen.getByRole<HTMLButtonElement>('button', { name: 'Launch in session' })
  expect(button.disabled).toBe(true)
  expect(onChanged).not.toHaveBeenCalled()

  for (const value of ['Tenant', 'Tenant', 'Guarantor']) {
    fireEvent.change(role, { target: { value } })
    fireEvent.click(button)
    fireEvent.click(button)
    await screen.findByText(/Couldn't launch this contract/)
  }

  expect(onChanged).toHaveBeenCalled()

  const [first, repeated, changed, ...others] = launch.mock.calls.map(([, { requestKey }]) => requestKey)
  expect([repeated, others]).toEqual([first, []])
  expect(changed).not.toBe(first)
  const request = launch.mock.calls[0]?.[0]
  expect(request).not.toHaveProperty('teamAssignments')
  expect(Date.parse(request?.expiresAt ?? '')).toBeGreaterThan(Date.now())
})
