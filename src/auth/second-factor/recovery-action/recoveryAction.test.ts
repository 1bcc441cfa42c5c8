/*
 * Checks how the status and payload of an answer become a phase, where the action decides which
 * success payload counts.
 */
import { expect, it } from 'vitest'
import { readRecoveryActionAnswer } from './recoveryAction'

/**
 * A success for "confirm" with status 200. The same payload gives "retry" for "cancel", and also
 * for "confirm" with status 500.
 */
const WAITING = { success: true, recovery: { state: 'waiting', waitUntil: 5 } }

it.each([
  ['confirm', 200, WAITING, { phase: 'done', waitUntil: 5 }],
  ['confirm', 200, { success: true, recovery: { state: 'waiting', waitUntil: 0 } }, { phase: 'done' }],
  ['confirm', 200, { success: true, recovery: { state: 'requested' } }, { phase: 'retry' }],
  ['confirm', 200, { success: true, cancelled: true }, { phase: 'retry' }],
  ['confirm', 500, WAITING, { phase: 'retry' }],
  ['confirm', 400, { code: 'MFA_RATE_LIMITED' }, { phase: 'rate' }],
  ['confirm', 400, { code: 'MFA_CHALLENGE_EXPIRED' }, { phase: 'expired' }],
  ['cancel', 200, { success: true, cancelled: true }, { phase: 'done' }],
  ['cancel', 200, WAITING, { phase: 'retry' }],
  ['cancel', 409, { code: 'MFA_RECOVERY_UNAVAILABLE' }, { phase: 'closed' }],
  ['cancel', 429, null, { phase: 'rate' }],
  ['cancel', 502, '<html>', { phase: 'retry' }],
] as const)('%s answered %i %o', (action, status, payload, outcome) => {
  // toEqual ignores undefined keys, so a row without waitUntil fails only if the result holds a
  // real value there.
  expect(readRecoveryActionAnswer(action, { status, payload })).toEqual(outcome)
})
