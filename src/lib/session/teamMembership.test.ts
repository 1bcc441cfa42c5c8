/*
 * Covers two readers of team data: a strict one, which throws an error carrying the status unless
 * the answer is sound, and a lenient one, which tidies a record and gives null without an email
 * address.
 */
import { expect, test } from 'vitest'
import { normalizeTeamMembership, parseTeamMembershipResponse } from './teamMembership'

const ACCESS = { role: 'admin', all_rooms: false, room_ids: ['a'] }

/**
 * Being async, this turns the parser's synchronous throw into a rejection, which `.rejects` can
 * then check.
 */
const answer = async (body: object, status = 200) =>
  parseTeamMembershipResponse({ status, body: { ...body } })

test('a member reads their access, everybody else none', async () => {
  await expect(answer({ success: true, data: ACCESS })).resolves.toEqual(ACCESS)
  await expect(answer({ success: true, data: null })).resolves.toBeNull()
})

test.each([
  [{ success: true }],
  [{ data: ACCESS }],
  [{ success: true, data: [] }],
  [{ success: true, data: { ...ACCESS, role: 'king' } }],
  [{ success: true, data: { ...ACCESS, all_rooms: 'yes' } }],
  [{ success: true, data: { ...ACCESS, room_ids: undefined } }],
])('%j gives nobody any access', async (body) => {
  await expect(answer(body)).rejects.toMatchObject({ message: 'Invalid /team/me response', status: 200 })
})

test('a refusal keeps its status', async () => {
  await expect(answer({}, 401)).rejects.toMatchObject({ message: '/team/me failed (401)', status: 401 })
})

test('a membership is found by its e-mail address', () => {
  // With no `id`, the numeric `_id` 7 is used and becomes the text '7', while the empty `teamRole`
  // counts as missing.
  const record = { _id: 7, email: ' Ada@Example.com ', account_id: 'acc', teamRole: '' }
  expect(normalizeTeamMembership({ data: record })).toMatchObject({
    userId: '7',
    email: 'ada@example.com',
    accountId: 'acc',
    teamRole: undefined,
  })
  expect(normalizeTeamMembership({ data: { email: ' ' } })).toBeNull()
})
