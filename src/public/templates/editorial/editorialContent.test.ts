/*
 * Pins down the wording of the seats label and the figures in the host's profile. The fixtures are
 * cast from partial objects that hold just the fields a case is about, and `translate` is passed
 * in directly, so the functions run without rendering a component.
 */
import { expect, it } from 'vitest'
import { translate } from '@/lib/language/translate'
import type { LandingContent } from '../../model/landing/landingContent'
import { computeLandingEventState } from '../../model/landing/landingState'
import type { LandingProps } from '../../registration-form/registrationTypes'
import { editorialHostProfile, editorialSeatsLabel } from './editorialContent'

// A known number of seats left goes before the capacity of 40, which is named only when that
// number is null. Zero leads to the waitlist here because the event does not switch it off.
it.each([
  [0, 'Join the waitlist'],
  [1, '1 seat left'],
  [2, '2 seats left'],
  [null, '40 seats available'],
])('says of %s seats that are left: %s', (seatsLeft, expected) => {
  const page = { event: {}, eventState: { can_join: true } } as LandingProps
  expect(editorialSeatsLabel(page, { seats: 40, seatsLeft } as LandingContent, translate)).toBe(expected)
})

// No seat is left in any of these cases, yet none may name the waitlist: the first has it switched
// off, the second cannot be joined, and in the third registration is closed. The last two show the
// state's label.
it.each([
  [{ waitlist_enabled: false }, { can_join: true }, 'All spots are taken'],
  [{ waitlist_enabled: true }, { can_join: false, label: 'Replay' }, 'Replay'],
  [{}, { can_join: true, state: 'registration_closed', label: 'Registration closed' }, 'Registration closed'],
])('asks nobody onto a waitlist that there is not: %j %j', (event, eventState, expected) => {
  const page = { event, eventState } as LandingProps
  expect(editorialSeatsLabel(page, { seatsLeft: 0 } as LandingContent, translate)).toBe(expected)
})

// Without numbers of seats the label falls through to the kind of registration. Manual approval or
// a passcode is enough to lose the word "free".
it.each([
  [{ approval_mode: 'auto' }, 'Free registration'],
  [{ approval_mode: 'manual' }, 'Registration open'],
  [{ require_passcode: true }, 'Registration open'],
  [{ open_access: true }, 'No registration required'],
])('calls an event free where everybody gets a place by themselves: %j', (event, expected) => {
  const page = { event, eventState: { can_join: true } } as LandingProps
  expect(editorialSeatsLabel(page, { seatsLeft: null } as LandingContent, translate)).toBe(expected)
})

it('promises no seat and no registration on the page of a draft', () => {
  // The state is computed from the status instead of written by hand, so the test also covers that
  // a draft cannot be joined. Otherwise the capacity of 40 would be announced.
  const page = { event: {}, eventState: computeLandingEventState({ status: 'draft' }) } as LandingProps
  expect(editorialSeatsLabel(page, { seats: 40, seatsLeft: null } as LandingContent, translate)).toBe('Draft')
})

it('says only what the host has entered: no capacity without a limit, no segments without an agenda', () => {
  const host = { name: 'June Ashby' }
  const content = {
    speakers: [host],
    agenda: [],
    bullets: ['A mug'],
    seats: null,
  } as unknown as LandingContent
  // Lays the changes over the base content. Its single bullet must not be counted as a segment,
  // although the agenda's section would show it as a highlight.
  const statsOf = (changes = {}) => editorialHostProfile({ ...content, ...changes })?.stats
  expect(statsOf()).toEqual([[1, 'Hosts']])
  expect(statsOf({ seats: 60, agenda: ['Clay', 'Fire'] })).toEqual([
    [1, 'Hosts'],
    [60, 'Capacity'],
    [2, 'Segments'],
  ])
})
