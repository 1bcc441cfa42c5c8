/*
 * Runs each text through clinicRoomLabel for four accounts: the two that count as clinics must get
 * the second wording, while an agency and a missing account get the text back unchanged.
 */
import { expect, it } from 'vitest'
import { clinicRoomLabel } from './clinicRoomLabel'

const clinic = { partnerProfile: { kind: 'clinic-telehealth' } }

it.each([
  ['Your rooms', 'Your clinic rooms'],
  ['Rooms', 'Clinic Rooms'],
  ['ROOM', 'CLINIC ROOM'],
  ['Your personal meeting room', 'Your personal clinic room'],
  ['Meeting room · launching…', 'Clinic room · launching…'],
  ['Waiting room, breakout-rooms, Clinic Room', 'Waiting room, breakout-rooms, Clinic Room'],
  ['A bedroom and a room.', 'A bedroom and a clinic room.'],
])('clinics read %j as %j', (text, expected) => {
  expect(clinicRoomLabel(clinic, text)).toBe(expected)
  // The flag alone is enough, without any partner profile.
  expect(clinicRoomLabel({ clinicRoomDisplay: true }, text)).toBe(expected)
  expect(clinicRoomLabel({ partnerProfile: { kind: 'agency' } }, text)).toBe(text)
  expect(clinicRoomLabel(null, text)).toBe(text)
})
