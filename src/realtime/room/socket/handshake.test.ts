/*
 * Pins down how refused handshakes are sorted, how long the wait before the next one is, and how
 * the auth source withholds a refused token.
 */
import { expect, test } from 'vitest'
import { createSocketAuthSource } from './createSocketAuthSource'
import { classifyHandshakeError, handshakeRetryDelay, isTerminalSocketCredentialError } from './handshake'

const refusalOf = (code?: string) => Object.assign(new Error('Refused'), { data: { code } })

// An active socket makes it a transport error whatever the code, while the session check looks at
// the code alone. `constructor` proves that names inherited from the object prototype do not count
// as codes.
test.each([
  ['INVALID_SOCKET_SESSION', false, 'credential', true],
  ['SOCKET_ACCOUNT_INACTIVE', false, 'credential', true],
  ['SOCKET_AUTH_UNAVAILABLE', false, 'credential', false],
  ['INVALID_SOCKET_SESSION', true, 'transport', true],
  ['SERVER_FULL', false, 'retryable', false],
  ['constructor', false, 'retryable', false],
  [undefined, false, 'retryable', false],
] as const)('%s while active %s is a %s error, session over: %s', (code, active, kind, isTerminal) => {
  expect(classifyHandshakeError(refusalOf(code), active)).toBe(kind)
  expect(isTerminalSocketCredentialError(refusalOf(code))).toBe(isTerminal)
})

test('waits longer after each refusal, but hardly at all without the refused token', () => {
  // Doubling from 1000 ms would give 8000 for attempt 3, but the cap is 5000. Missing, NaN and
  // negative counts are taken as 0.
  const attempts = [0, 1, 2, 3, 4, undefined, Number.NaN, -3]
  const delays = attempts.map((attempt) => handshakeRetryDelay(attempt))
  expect(delays).toEqual([1_000, 2_000, 4_000, 5_000, 5_000, 1_000, 1_000, 1_000])
  expect(handshakeRetryDelay(7, { credentialDropped: true })).toBe(250)
})

test('never offers a refused token again, but the next one', () => {
  let token = 'first'
  const source = createSocketAuthSource(() => token)
  const offer = () => {
    let offered = {}
    source.auth((credentials) => (offered = credentials))
    return offered
  }
  expect(offer()).toEqual({ token: 'first' })
  expect([source.rejectLastSent(), source.rejectLastSent()]).toEqual([true, false])
  expect(offer()).toEqual({})
  // The handshake just before carried no token, so there is nothing to reject.
  expect(source.rejectLastSent()).toBe(false)
  token = 'second'
  expect(offer()).toEqual({ token: 'second' })
  expect(source.lastSent()).toBe('second')
})
