/*
 * Checks the two pure functions of a request's life with tables. A row of the first gives a status
 * and the facts that differ from CALM, and names the status that must follow; a row of the second
 * gives a status and a history, and names the text. The first compares the status of a step but
 * not its event name. No clock or room is needed, since time enters as the flag isDue.
 */
import { expect, it } from 'vitest'
import type { HandoffStatus } from '@protocol/clinic'
import { nextHandoffStep, outcomeOf, type VisitFacts } from './handoffLife'

const CALM: VisitFacts = {
  specialist: 'outside',
  isDoctorPresent: true,
  isPatientPresent: true,
  isVisitOver: false,
  isDue: false,
}
/**
 * The const assertion keeps 'away' a literal type, which Partial<VisitFacts> needs; a plain string
 * would not fit it.
 */
const ALONE = { specialist: 'away', isDoctorPresent: false } as const

it.each<[string, HandoffStatus, Partial<VisitFacts>, HandoffStatus | null]>([
  ['nobody claims in time', 'pending', { isDue: true }, 'expired'],
  ['the claimant never comes', 'waiting', { isDue: true }, 'pending'],
  ['the claimant waits long for the doctor', 'waiting', { isDue: true, specialist: 'lobby' }, null],
  ['the doctor turns the claimant away', 'waiting', { specialist: 'denied' }, 'pending'],
  ['the specialist is removed', 'hosting', { specialist: 'removed' }, 'pending'],
  [
    'the specialist is removed after the patient has gone',
    'hosting',
    { specialist: 'removed', isPatientPresent: false },
    'ended',
  ],
  ['the specialist leaves', 'hosting', { specialist: 'left' }, 'ended'],
  ['the specialist drops', 'hosting', ALONE, 'reconnecting'],
  ['a drop is short', 'reconnecting', { specialist: 'inside', isDue: true }, 'hosting'],
  ['a drop lasts beside the doctor', 'reconnecting', { specialist: 'away', isDue: true }, 'pending'],
  ['a drop lasts without the doctor', 'reconnecting', { ...ALONE, isDue: true }, 'patient_choice'],
  [
    'a drop lasts without anybody to ask',
    'reconnecting',
    { ...ALONE, isDue: true, isPatientPresent: false },
    'ended',
  ],
  ['the patient has gone', 'pending', { isPatientPresent: false }, 'ended'],
  ['the patient has gone', 'waiting', { isPatientPresent: false }, 'ended'],
  ['both have gone', 'reconnecting', { specialist: 'away', isDue: true, isPatientPresent: false }, 'ended'],
  ['the doctor returns to a choosing patient', 'patient_choice', { specialist: 'away' }, 'pending'],
  ['the patient does not answer', 'patient_choice', { ...ALONE, isDue: true }, 'ended'],
  ['somebody comes after the end', 'cancelled', { specialist: 'inside' }, null],
])('%s', (_, status, facts, expected) => {
  // A null step has no first element, so "no change" becomes null here and can be compared with
  // the last column.
  expect(nextHandoffStep(status, { ...CALM, ...facts })?.[0] ?? null).toBe(expected)
})

// The order of events counts. In "joined disconnected patient_choice patient_ended" the last two
// say nothing about the specialist, so "disconnected" decides and the text is "Ended after a
// drop". With a second "joined" and then "specialist_left", two arrivals give "Claimed after a
// drop".
it.each<[HandoffStatus, string, string]>([
  ['expired', 'requested expired', 'Expired unclaimed'],
  ['expired', 'joined disconnected reopened expired', 'Ended after a drop'],
  ['ended', 'requested claimed ended', 'Cancelled'],
  ['ended', 'joined disconnected reconnected ended', 'Completed'],
  ['ended', 'joined disconnected patient_choice patient_ended', 'Ended after a drop'],
  ['ended', 'joined disconnected reopened joined specialist_left', 'Claimed after a drop'],
  ['hosting', 'joined', 'In progress'],
])('a request that is %s after "%s" reads "%s"', (status, types, outcome) => {
  const events = types.split(' ').map((type) => ({ type }))
  expect(outcomeOf(status, events)).toBe(outcome)
})
