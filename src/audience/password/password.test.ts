/*
 * Checks which verdict comes out of each kind of server answer, and that the password reaches the
 * request unchanged.
 */
import { expect, it } from 'vitest'
import { fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'
import { verifyRoomPassword } from './verifyRoomPassword'

/**
 * Expected where the answer says nothing about the password, so that nobody is told a right one
 * was wrong.
 */
const NOT_CHECKED = { refusal: 'Could not verify password. Please try again.' }

it.each([
  ['an acceptance without a token', { valid: true }, { accessToken: '' }],
  ['a plain no', { valid: false }, { refusal: 'Incorrect room password' }],
  [
    'a refusal that is no JSON',
    new Response('nope', { status: 401 }),
    { refusal: 'Incorrect room password' },
  ],
  [
    'a limit with its own words',
    refusal(429, { message: 'Too many tries.' }),
    { refusal: 'Too many tries.' },
  ],
  ['a limit without', refusal(429), NOT_CHECKED],
  ['a server in trouble', refusal(502), NOT_CHECKED],
  ['no answer', () => Promise.reject(new TypeError('Failed to fetch')), NOT_CHECKED],
])('reads %s, and sends the password as typed', async (_, answer, verdict) => {
  const sent = fakeApiAnswer(answer)
  expect(await verifyRoomPassword('demo', ' pw ')).toEqual(verdict)
  // Both blanks around `pw` have to arrive; a trim on the way would fail here.
  expect(sent[0]?.body).toMatchObject({ name: 'demo', password: ' pw ' })
})
