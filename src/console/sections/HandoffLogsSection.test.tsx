import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import HandoffLogsSection from './HandoffLogsSection'

let account: object | null
vi.mock('../access/WorkspaceProvider', () => ({ useWorkspace: () => ({ account }) }))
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
    <QueryClientProvider client={new QueryClient()}>
      <HandoffLogsSection />
    </QueryClientProvider>,
  )
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  expect(new URLSearchParams(sent[0]?.path.split('?')[1]).get('timezone')).toBe(zone)
})
