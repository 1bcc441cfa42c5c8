/*
 * Tests reading, exporting, importing, adding and flagging members against a fake API. The first
 * two tests call the functions directly, and the last two render the whole page and work it as a
 * user would. The fake routes answer from arrays and objects that a test changes on the way, which
 * is how a server whose data moves between requests is played.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { expect, it, vi } from 'vitest'
import { setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { importMembers } from './importMembers'
import { membersCsv } from './memberList'
import { importClientMembers, listAllClientMembers, normalizeClientMember } from './membersApi'
import MembersPage from './MembersPage'

// Answers each confirmation with yes, so that an action which asks first goes ahead without a
// dialog in the test.
vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog: async () => true }))
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))

it('reads every page, and lists a member who slipped to the next one once', async () => {
  setAuthToken(tokenOf('client'))
  // Each request takes the next page off the front. Member b stands on two pages, as happens when
  // the list shifts between two reads, and must come out once.
  const pages = [['a', 'b'], ['b', 'c'], ['d']]
  const page = () => ({
    members: pages.shift()?.map((memberId) => ({ memberId })),
    pagination: { totalPages: 3 },
  })
  fakeApi({ 'GET /members/client/client': () => ({ data: page() }) })
  expect((await listAllClientMembers()).map(({ id }) => id)).toEqual(['a', 'b', 'c', 'd'])
})

it('guards an export against formulas, reads it back, and names a bad row by its line', async () => {
  setAuthToken(tokenOf('client'))
  const ann = { name: 'Lee, "Ann"', email: 'ann@example.com', phone: '+1 555 000 0000', notes: '' }
  const csv = membersCsv([ann, { name: '=cmd', email: 'broken' }].map(normalizeClientMember))
  // The apostrophe goes before the phone's plus sign and also before the dash that stands for a
  // missing date, since both could start a formula.
  expect(csv).toContain(`"Lee, ""Ann""","ann@example.com","'+1 555 000 0000","active","'-"`)

  const data = { members: [ann], errors: [{ index: 1, message: 'No address.' }] }
  const sent = fakeApi({ 'POST /members/client/import': () => ({ data }) })
  const onProgress = vi.fn()
  const sendBatch = (members: Parameters<typeof importClientMembers>[0]) =>
    importClientMembers(members, { 'Idempotency-Key': 'batch' })
  await importMembers(csv, sendBatch, onProgress)
  // Reading takes the guarding apostrophe off again: '=cmd' arrives as it was before the export.
  // Notes come back empty because the export has no such column.
  expect(sent[0]?.body).toMatchObject({ members: [ann, { name: '=cmd' }] })
  expect(onProgress.mock.lastCall?.[1]).toMatchObject({ imported: 1, faults: [{ line: 3, label: 'broken' }] })
  // Here the first row is already a member, so the check for the column names rejects it before a
  // batch is sent.
  await expect(importMembers('Ann,ann@example.com', sendBatch, onProgress)).rejects.toThrow('first row')
})

it('lists somebody whom a request has added that got no answer, and adds them once', async () => {
  setAuthToken(tokenOf('client'))
  const members: object[] = []
  const member = { memberId: 'ann', name: 'Ann Lee', email: 'ann@example.com' }
  const keys: (string | null)[] = []
  // The first request stores the member and then fails as fetch does when the connection drops. A
  // repeat with the same key is answered without storing again, while a new key would add a second
  // Ann.
  fakeApi({
    'GET /members/client/client': () => ({ data: { members } }),
    'POST /members/client': ({ headers }) => {
      const key = headers.get('Idempotency-Key')
      if (keys.includes(key)) return { data: { member } }
      keys.push(key)
      members.push(member)
      throw new TypeError('Failed to fetch')
    },
  })
  render(
    <WithQueries>
      <MemoryRouter>
        <MembersPage />
      </MemoryRouter>
    </WithQueries>,
  )
  await screen.findByText('No members yet')
  await userEvent.click(screen.getByRole('button', { name: 'Add Member' }))
  await userEvent.type(screen.getByLabelText('Name *'), 'Ann Lee')
  await userEvent.type(screen.getByLabelText('Email *'), 'ann@example.com')
  await userEvent.click(screen.getByRole('button', { name: 'Create Member' }))
  // The dialog is still open after the failure, and the name typed there is an input value that
  // findByText does not match. Finding it thus proves that the list was read again.
  expect(await screen.findByText('Ann Lee')).toBeTruthy()
  // Sends the same form a second time, which must reuse the key of the first attempt for the
  // dialog to close with one Ann listed.
  await userEvent.click(screen.getByRole('button', { name: 'Create Member' }))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(screen.getAllByText('Ann Lee')).toHaveLength(1)
})

it('shows what the agency has changed meanwhile once a change is refused for it', async () => {
  setAuthToken(tokenOf('client'))
  const member = { memberId: 'ann', name: 'Ann Lee', email: 'ann@example.com', status: 'active' }
  fakeApi({
    'GET /members/client/client': () => ({ data: { members: [member] } }),
    'POST /members/ann/flag': () => refusal(409, { message: 'This member is suspended.' }),
  })
  render(
    <WithQueries>
      <MemoryRouter>
        <MembersPage />
      </MemoryRouter>
    </WithQueries>,
  )
  await userEvent.click(await screen.findByRole('checkbox', { name: 'Select Ann Lee' }))
  // Changes the object that the fake list route hands out, after the page has read it as active.
  // The refusal names the new status in its message, but the row can show it only through another
  // read.
  member.status = 'suspended'
  await userEvent.click(screen.getByRole('button', { name: 'Flag' }))
  expect(await screen.findByRole('row', { name: /Ann Lee.*Suspended/ })).toBeTruthy()
})
