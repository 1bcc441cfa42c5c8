/*
 * Tests the expiry times, the reading of the team and two pickers, one of them through the
 * settings panel around it. The session and the request function are mocked, while the query cache
 * is real and shared by the tests here. As the cache keeps a team under its user's id, a test that
 * needs a fresh team first signs in a user of its own.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { expect, it, vi } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { createContractDraft } from '../core/document/contractDraft'
import { ContractSettingsPanel } from '../editor/settings/ContractSettingsPanel'
import { endOfDayIn, readExpiryInput } from './expiryTimes'
import { HostTeamRolePicker } from './HostTeamRolePicker'
import { useTeamMembers } from './useTeamMembers'

/**
 * Hoisted, as vi.mock is lifted above the imports and its factories need these. The auth object is
 * changed in place, so a new user shows at the next render.
 */
const { auth, requestJson } = vi.hoisted(() => ({ auth: { user: { id: 'hana' } }, requestJson: vi.fn() }))
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => auth }))
vi.mock('@/lib/api/requestJson', () => ({ requestJson }))

const cache = new QueryClient()
const wrapper = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={cache}>{children}</QueryClientProvider>
)

it('ends a preset with its day in the zone, and knows no time that a clock change skips', () => {
  const zone = 'America/New_York'
  // 03:00 UTC is still 22:00 on 12 March in New York, so three days on is 15 March. Its 23:59
  // falls after the clock change of 14 March, at UTC-4, hence 03:59 UTC on the 16th.
  expect(endOfDayIn(3, zone, Date.parse('2027-03-13T03:00Z'))).toBe('2027-03-16T03:59:00.000Z')
  // Clocks jump from 02:00 to 03:00 that night, so 02:30 doesn't survive the way to a moment and
  // back.
  expect(readExpiryInput('2027-03-14T02:30', zone)).toBe('')
  expect(readExpiryInput('2027-03-14T03:30', zone)).toBe('2027-03-14T07:30:00.000Z')
})

/**
 * Both ids have the 24 hex digits that readTeam demands, so it is the pending status alone that
 * filters the second member out.
 */
const teamOf = (name: string) => ({
  data: [
    { userId: 'a'.repeat(24), name, status: 'active' },
    { userId: 'b'.repeat(24), name: 'Invited', status: 'pending' },
  ],
})

it('keeps a team for each user, and never keeps a failure', async () => {
  const readNames = async () => {
    const { result, unmount } = renderHook(() => useTeamMembers(), { wrapper })
    await waitFor(() => expect(result.current.loading).toBe(false))
    unmount()
    return result.current.failed ? 'failed' : result.current.members.map(({ name }) => name).join()
  }
  // Three answers serve four reads: the failure isn't kept, so the second read asks again and gets
  // Nora, and the third finds her in the cache. Omar is left for the next user.
  requestJson
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValueOnce(teamOf('Nora'))
    .mockResolvedValueOnce(teamOf('Omar'))
  expect([await readNames(), await readNames(), await readNames()]).toEqual(['failed', 'Nora', 'Nora'])
  auth.user = { id: 'gus' }
  expect(await readNames()).toBe('Omar')
})

it('offers a colleague who has joined since the page was opened', async () => {
  auth.user = { id: 'ida' }
  requestJson.mockResolvedValueOnce(teamOf('Nora')).mockResolvedValueOnce(teamOf('Omar'))
  const first = renderHook(() => useTeamMembers(), { wrapper })
  await waitFor(() => expect(first.result.current.members[0]?.name).toBe('Nora'))
  first.unmount()
  // Two minutes exceed the staleTime of one, so the next mount reads again. Just Date is faked,
  // since waitFor needs running timers.
  vi.useFakeTimers({ now: Date.now() + 2 * MINUTE_MS, toFake: ['Date'] })
  const { result } = renderHook(() => useTeamMembers(), { wrapper })
  // The old team is there on the first render, without loading, while the new one is on its way.
  expect(result.current).toMatchObject({ loading: false, members: [{ name: 'Nora' }] })
  await waitFor(() => expect(result.current.members[0]?.name).toBe('Omar'))
  vi.useRealTimers()
})

it('says that the member whom a template names has left the team', async () => {
  auth.user = { id: 'jan' }
  requestJson.mockResolvedValueOnce(teamOf('Nora'))
  const show = (memberUserId: string) => (
    <HostTeamRolePicker
      roles={[{ roleId: 'teacher', name: 'Teacher', kind: 'team', memberUserId }]}
      onChange={() => {}}
    />
  )
  // No member has the id made of c's, so the warning shows once loading ends; the id made of a's
  // belongs to the active member.
  const { rerender } = render(show('c'.repeat(24)), { wrapper })
  await screen.findByText(/can no longer sign for your team/)
  rerender(show('a'.repeat(24)))
  expect(screen.queryByText(/can no longer sign/)).toBeNull()
  cleanup()
})

it('stores days in a template, and a date in a copy that was sent', () => {
  let draft = createContractDraft(null)
  const show = (editingCopy: boolean) => (
    <ContractSettingsPanel
      {...{ draft, editingCopy, issues: [], disabled: false }}
      onChange={(update) => (draft = update(draft))}
    />
  )
  const { rerender } = render(show(false), { wrapper })
  // Renders before the change to apply the mode, and after it because the draft is a plain
  // variable that causes no render. Gives whether the date lies ahead, or null without one, and
  // then the count of days.
  const choose = (value: string, editingCopy = false) => {
    rerender(show(editingCopy))
    fireEvent.change(screen.getByLabelText('Link expiry'), { target: { value } })
    rerender(show(editingCopy))
    return [draft.expiresAt && Date.parse(draft.expiresAt) > Date.now(), draft.expiresInDays]
  }
  expect(choose('7')).toEqual([null, 7])
  expect(screen.getByLabelText<HTMLSelectElement>('Link expiry').value).toBe('7')
  expect(screen.queryByLabelText('Signing deadline')).toBeNull()
  // Moving to a date drops the count, and moving back drops the date, so the draft doesn't hold
  // both.
  expect(choose('custom')).toEqual([true, undefined])
  expect(choose('14')).toEqual([null, 14])
  expect(choose('never')).toEqual([null, undefined])
  // In a copy the same 7 becomes a moment, not a count.
  expect(choose('7', true)).toEqual([true, undefined])
  cleanup()
})
