/*
 * Renders the Impact panel against a faked API and checks who is offered the Commerce tab, and
 * that a purchase notice makes the panel fetch the sales again. Both tests build their room with
 * readStudioRoom and join as host, so the first one varies nothing but isOfTeam.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, it } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { readStudioRoom } from '../../gate/lookups/lookUpRoom'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import StudioImpactPanel from './StudioImpactPanel'

afterEach(cleanup)

it.each([
  ['a colleague', true],
  ['a co-host from another workspace', false],
])('offers %s who hosts the sales of the room: %s', (_, isOfTeam) => {
  fakeApi({ '*': () => ({}) })
  const room = readStudioRoom('demo', { role: 'cohost', isOfTeam })
  const { studio } = createTestStudio({ as: 'host', entry: { room } })
  render(
    <StudioContext value={studio}>
      <StudioImpactPanel />
    </StudioContext>,
    { wrapper: WithQueries },
  )
  expect(screen.queryByRole('tab', { name: 'Commerce' }) !== null).toBe(isOfTeam)
})

it('reads the sales again when somebody has bought something', async () => {
  let totalPaidOrders = 1
  fakeApi({ '*': () => ({ success: true, data: { totalPaidOrders } }) })
  // The fake socket keeps one listener per event name, which lets the test play the server by
  // calling the stored listener itself.
  const hearing = new Map<string, () => void>()
  const socket = { on: (name: string, hear: () => void) => hearing.set(name, hear), off: () => {} }
  const room = readStudioRoom('demo', { role: 'cohost', isOfTeam: true })
  const { studio } = createTestStudio({ as: 'host', entry: { room }, room: { socket: socket as never } })
  render(
    <StudioContext value={studio}>
      <StudioImpactPanel />
    </StudioContext>,
    { wrapper: WithQueries },
  )
  await userEvent.click(screen.getByRole('tab', { name: 'Commerce' }))
  const purchases = async (count: number) =>
    expect(
      await screen.findByText(
        (_, element) => element?.textContent === `Purchases${count}`,
        {},
        { timeout: 3_000 },
      ),
    ).toBeTruthy()
  await purchases(1)
  // The fake builds each reply from this variable at the time of the request, so 2 can appear only
  // if the panel asks again after the notice. Changing the variable alone re-renders nothing.
  totalPaidOrders = 2
  hearing.get('checkout:host-notice')?.()
  await purchases(2)
})
