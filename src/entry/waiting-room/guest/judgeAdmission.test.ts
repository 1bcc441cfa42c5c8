/*
 * Pins down how each answer maps to a status and whether that status ends the waiting. The second
 * row matters most: admitted is true, yet the visit code wins because it is looked up first. An
 * unknown code, or none, counts as a denial.
 */
import { expect, it } from 'vitest'
import { isWaitingOver, judgeAdmission } from './judgeAdmission'

it.each([
  [{ admitted: true, eventId: '1' }, 'admitted', true],
  [{ admitted: true, code: 'visit_ended' }, 'visit-ended', true],
  [{ admitted: false, code: 'visit_proof_mismatch' }, 'visit-proof-mismatch', true],
  [{ admitted: false, code: 'MEETING_LOCKED' }, 'locked', false],
  [{ admitted: false, code: 'meeting_moved' }, 'moved', false],
  [{ admitted: false, code: 'registration_pending' }, 'registration-pending', false],
  [{ admitted: false, code: 'registration_waitlisted' }, 'registration-waitlisted', false],
  [{ admitted: false, code: 'PARTICIPANT_BANNED' }, 'denied', true],
  [{ admitted: false }, 'denied', true],
] as const)('takes %j for "%s"', (response, status, isOver) => {
  expect(judgeAdmission(response).status).toBe(status)
  expect(isWaitingOver(status)).toBe(isOver)
})
