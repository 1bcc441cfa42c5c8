/*
 * Checks the sign-up rules as tables: where a closed door sends the query of a link, which invites
 * the form takes, what status an invite gets from a refused request, and which field a faulty form
 * is blamed on. The scripted API answer has to be in place before the call that uses it. The form
 * table starts from one complete form and overrides a field or two per row, so a row shows what
 * makes it fail.
 */
import { expect, it } from 'vitest'
import { fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'
import { fetchInvite, isForSignUp } from '../invite/fetchInvite'
import { checkSignUp, type SignUpMode } from './checkSignUp'
import { closedDoorPath } from './closedDoorPath'

/**
 * Three characters, 22 times, make 66, cut to 64. All are hexadecimal digits, so the rows below
 * spoil the token in one way at a time: by length (63), or by a final g at full length.
 */
const TOKEN = 'aB3'.repeat(22).slice(0, 64)

it.each([
  [`?invite=${TOKEN}`, `/invite/${TOKEN}`],
  [`?invite=${TOKEN.slice(1)}`, '/Login'],
  [`?invite=${TOKEN.slice(1)}g`, '/Login'],
  ['?email=a@b.co&returnTo=/demo&roleInvite=1&plan=9', '/Login?email=a%40b.co&returnTo=%2Fdemo&roleInvite=1'],
  ['?returnTo=//evil.example&roleInvite=true', '/Login'],
])('the closed door sends %s to %s', (search, path) => expect(closedDoorPath(search)).toBe(path))

it.each([
  ['of somebody without an account', { canCreateAccount: true, needsConsent: true }, true],
  ['of an account that has agreed to the terms', { canCreateAccount: false, needsConsent: false }, true],
  [
    'of one that has yet to agree: the form has no box for that',
    { canCreateAccount: false, needsConsent: true },
    false,
  ],
])('accepts the invite %s', (_, invite, isAccepted) =>
  expect(isForSignUp({ status: 'ready', invite, message: '' })).toBe(isAccepted),
)

it.each([
  [404, 'invalid'],
  [410, 'expired'],
  // These say nothing about the invite.
  [429, 'unreachable'],
  [503, 'unreachable'],
])('takes a %d for an invite that is %s', async (code, status) => {
  fakeApiAnswer(refusal(code))
  expect(await fetchInvite(TOKEN)).toMatchObject({ status })
})

const good = {
  name: 'Ada Lovelace',
  email: 'ada@example.com',
  password: 'long enough',
  confirmPassword: 'long enough',
  acceptedTerms: true,
  ageConfirmed: true,
}

it.each<[string, SignUpMode, object, string | null]>([
  ['a complete form', 'account', {}, null],
  ['one letter between blanks', 'account', { name: ' A ' }, 'name'],
  ['an address without its site', 'account', { email: 'ada@' }, 'email'],
  ['an invited person without an e-mail', 'invite', { email: '' }, null],
  [
    'two passwords, before their length',
    'account',
    { password: 'a', confirmPassword: 'b' },
    'confirmPassword',
  ],
  ['a short password', 'account', { password: 'short', confirmPassword: 'short' }, 'password'],
  ['no consent', 'account', { acceptedTerms: false }, 'acceptedTerms'],
  ['an old short password of an existing account', 'signin', { password: 'a', confirmPassword: '' }, null],
  ['an existing account without its password', 'signin', { password: '' }, 'password'],
])('checks %s', (_, mode, change, field) => {
  // The change is spread last, so it wins over the complete form.
  const fault = checkSignUp({ ...good, ...change }, mode)
  // A form without fault must give null itself: && hands that null on to the comparison.
  expect(fault && fault.field).toBe(field)
})
