/*
 * Checks the launch form through its rendered text and the calls it makes to a fake client. The
 * first test covers the notices about people who are not asked to sign. The second covers the
 * request key: equal requests share one, a different choice gets another. Both start from a
 * template with two signer roles, so no role is chosen beforehand.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { WithQueries } from '@/lib/testing/WithQueries'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import { LiveContractLaunch } from './LiveContractLaunch'

vi.mock('@/components/chrome/ConfirmAddressBanner', () => ({ ConfirmAddressBanner: () => null }))
vi.mock('../../pickers/HostTeamRolePicker', () => ({ HostTeamRolePicker: () => null }))

/**
 * The expiry has long passed, so the form must come up with a later one before it can launch.
 */
const TEMPLATE = {
  templateId: 't',
  templateRevision: 3,
  name: 'Lease',
  expiresAt: '2020-01-01T00:00:00Z',
  recipients: ['Tenant', 'Guarantor'].map((name) => ({ roleId: name, name, kind: 'signer' })),
}

afterEach(cleanup)

async function openForm(launch = vi.fn<LiveContractsClient['launch']>(), onChanged = vi.fn()) {
  const adapters = { getTemplate: async () => TEMPLATE as never }
  render(
    <WithQueries>
      <LiveContractLaunch
        templateId="t"
        {...{ adapters, liveApi: { launch } }}
        onClose={vi.fn()}
        onSent={vi.fn()}
        onBusy={vi.fn()}
        onChanged={onChanged}
      />
    </WithQueries>,
  )
  // The role field exists only once the template has loaded, so finding it also waits for the
  // query.
  return screen.findByLabelText('Participant role')
}

it('names who is not asked to sign: the audience, and the other roles', async () => {
  const role = await openForm()
  expect(
    screen.getByText(/audience of a webinar or live stream neither sees the contract nor gets a copy/),
  ).toBeTruthy()
  expect(screen.queryByText(/Nobody is asked/)).toBeNull()
  for (const [chosen, leftOut] of [
    ['Tenant', 'Guarantor'],
    ['Guarantor', 'Tenant'],
  ]) {
    fireEvent.change(role, { target: { value: chosen } })
    expect(screen.getByText(/Nobody is asked/).textContent).toContain(`to sign as ${leftOut}:`)
  }
})

it('repeats an unanswered launch under its key, and takes a new key for other wishes', async () => {
  // A rejected fetch leaves it unknown whether the server launched, which is the case where a
  // repeat must carry the same key.
  const launch = vi.fn<LiveContractsClient['launch']>(() => Promise.reject(new TypeError('Failed to fetch')))
  const onChanged = vi.fn()
  const role = await openForm(launch, onChanged)
  const button = screen.getByRole<HTMLButtonElement>('button', { name: 'Launch in session' })
  // With two signer roles nothing is preselected, and without a role there is no launch.
  expect(button.disabled).toBe(true)
  expect(onChanged).not.toHaveBeenCalled()

  for (const value of ['Tenant', 'Tenant', 'Guarantor']) {
    fireEvent.change(role, { target: { value } })
    fireEvent.click(button)
    // The second click lands while the first launch is under way and must not send. Three rounds
    // of two clicks therefore make three calls, which the empty `others` below confirms.
    fireEvent.click(button)
    await screen.findByText(/Couldn't launch this contract/)
  }

  expect(onChanged).toHaveBeenCalled()

  const [first, repeated, changed, ...others] = launch.mock.calls.map(([, { requestKey }]) => requestKey)
  expect([repeated, others]).toEqual([first, []])
  expect(changed).not.toBe(first)
  const request = launch.mock.calls[0]?.[0]
  // No team member was assigned, so the field is left out of the request altogether.
  expect(request).not.toHaveProperty('teamAssignments')
  expect(Date.parse(request?.expiresAt ?? '')).toBeGreaterThan(Date.now())
})
