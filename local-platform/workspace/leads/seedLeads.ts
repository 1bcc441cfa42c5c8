/*
 * Gives a host's room a few sample leads. Their engagement is worked out by describeEngagement, as
 * for registrations, and not written down as fixed scores.
 */
import type { Platform } from '../../platform'
import { ROOMS } from '../rooms/roomRecord'
import { LEADS } from './leads'
import { describeEngagement } from './leadScore'

/**
 * `minutes` and `questions` only feed the engagement. All other fields are copied into the form's
 * answers.
 */
const PEOPLE = [
  { name: 'Elif Demir', company: 'Harbor & Pine', minutes: 9, questions: 0, phone: '' },
  {
    name: 'Jonas Keller',
    company: 'Keller, Roth and Sons',
    minutes: 34,
    questions: 1,
    phone: '+49 30 5550142',
  },
  { name: 'Grace Adeyemi', company: 'Northwind', minutes: 52, questions: 2, phone: '+1 212 555 0147' },
]

/** Three people who asked for a guide during a session. */
export function seedLeads({ records }: Platform, hostId: string) {
  // A host without a room gets no leads, so rooms have to be seeded first.
  const room = records.of(ROOMS).find({ ownerId: hostId })
  if (!room) return
  for (const { minutes, questions, ...contact } of PEOPLE) {
    // Replaces only the first space, so the names above need exactly two words. The address also
    // serves as participant id and signer.
    const email = `${contact.name.toLowerCase().replace(' ', '.')}@example.com`
    records.of(LEADS).create({
      ...describeEngagement(minutes * 60, questions),
      ownerId: hostId,
      source: 'lead_capture',
      leadCaptureId: 'launch-guide',
      leadCaptureName: 'Get the launch guide',
      leadCaptureType: 'lead_capture',
      meetingId: room.id,
      roomId: room.id,
      sessionId: 'spring-launch',
      participantId: email,
      participantName: contact.name,
      formData: { ...contact, email },
      consentGiven: true,
      signer: email,
    })
  }
}
