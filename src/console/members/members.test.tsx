import { expect, it, vi } from 'vitest'
import { setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, tokenOf } from '@/lib/testing/fakeApi'
import { importMembers } from './importMembers'
import { membersCsv } from './memberList'
import { listAllClientMembers, normalizeClientMember } from './membersApi'

it('reads every page, and lists a member who slipped to the next one once', async () => {
  setAuthToken(tokenOf('client'))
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
  expect(csv).toContain(`"Lee, ""Ann""","ann@example.com","'+1 555 000 0000","active","'-"`)

  const data = { members: [ann], errors: [{ index: 1, message: 'No address.' }] }
  const sent = fakeApi({ 'POST /members/client/import': () => ({ data }) })
  const onProgress = vi.fn()
  await importMembers(csv, onProgress)
  expect(sent[0]?.body).toMatchObject({ members: [ann, { name: '=cmd' }] })
  expect(onProgress.mock.lastCall?.[1]).toMatchObject({ imported: 1, faults: [{ line: 3, label: 'broken' }] })
  await expect(importMembers('Ann,ann@example.com', onProgress)).rejects.toThrow('first row')
})
