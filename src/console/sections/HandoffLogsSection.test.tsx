/*
 * Checks which time zone the handoff logs are requested in, and whether the history dialog links
 * to the session. The workspace hook is mocked to read module variables that the tests set before
 * they render. The browser's zone is pinned, so the expected zone doesn't depend on the machine.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, tokenOf } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import HandoffLogsSection from './HandoffLogsSection'

let account: object | null
let mayOpen = true
const access = { canAccessTab: () => mayOpen }
// Vitest hoists this call above the imports, but `account` and `access` are read only when the
// hook runs, by which time both are initialized. A value set by a test therefore counts from the
// next render.
vi.mock('../access/WorkspaceProvider', () => ({ useWorkspace: () => ({ account, access }) }))
vi.mock('@/lib/time/timeZones', async (load) => ({
  ...(await load<object>()),
  getBrowserTimeZone: () => 'America/Lima',
}))
afterEach(cleanup)

it.each([
  ['nobody chose', { timezone: 'UTC', timezoneExplicit: false }, 'America/Lima'],
  ['the clinic chose', { timezone: 'UTC', timezoneExplicit: true }, 'UTC'],
])('asks for the logs in the zone that %s', async (_, stored, zone) => {
  account = stored
  const sent = fakeApi({ '*': () => ({ requests: [] }) })
  render(
    <WithQueries>
      <HandoffLogsSection />
    </WithQueries>,
  )
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  // A stored UTC that nobody chose must give way to America/Lima, while the same UTC with
  // timezoneExplicit set must be sent as it is.
  expect(new URLSearchParams(sent[0]?.path.split('?')[1]).get('timezone')).toBe(zone)
})

it.each([true, false])(
  'leads a doctor to the session only where their role opens it: %s',
  async (isAllowed) => {
    mayOpen = isAllowed
    setAuthToken(tokenOf('doctor'))
    const request = {
      id: 'h',
      roomName: 'Room 1',
      sessionId: 's',
      doctorId: 'doctor',
      complete: true,
      events: [],
    }
    fakeApi({ '*': () => ({ requests: [request] }) })
    render(
      <WithQueries>
        <MemoryRouter>
          <HandoffLogsSection />
        </MemoryRouter>
      </WithQueries>,
    )
    fireEvent.click(await screen.findByRole('button', { name: 'View full history' }))
    await screen.findByRole('dialog')
    // The dialog has been awaited, so a missing link means that it was withheld. queryAllByRole
    // returns an empty list where getByRole would throw, which lets one assertion cover both
    // cases.
    expect(screen.queryAllByRole('link', { name: 'Open session' })).toHaveLength(isAllowed ? 1 : 0)
  },
)
