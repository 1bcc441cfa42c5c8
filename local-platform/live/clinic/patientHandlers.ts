/*
 * Answers a patient's page over the socket: whether the patient may decide about the room's
 * current handoff, and the decision itself. Both decisions go through `choose`, which checks the
 * request and the caller before `takeStep` changes anything.
 */
import { Denied } from '../socket/denied'
import { type Handlers, type RoomCaller, shortText } from '../socket/roomCaller'
import type { HandoffStep } from './handoffLife'
import { currentHandoffOf, isItsPatient } from './handoffs'
import { takeStep } from './runHandoff'
import { isDoctorPresent } from './visitDoor'

function choose({ live, room, id, participant }: RoomCaller, handoffId: unknown, step: HandoffStep) {
  const handoff = currentHandoffOf(live.platform, room)
  // A page that still shows an earlier request must not decide the current one.
  if (handoff?.id !== shortText(handoffId)) throw new Denied('handoff_changed')
  if (!isItsPatient(handoff, room, id)) throw new Denied('not_allowed')
  const wantsAnother = step[0] === 'pending'
  // The same wish again, after its answer was lost.
  if (wantsAnother && handoff.patientRequested && handoff.status !== 'patient_choice') return { ok: true }
  // Checked after the repeated wish, which still succeeds once a doctor is back, and before the
  // status, so that the patient learns the more telling reason.
  if (isDoctorPresent(room)) throw new Denied('doctor_returned')
  if (handoff.status !== 'patient_choice') throw new Denied('handoff_changed')
  // 'pending' drops the claim and mails the specialists again; 'ended' also closes the meeting,
  // since no doctor is present.
  takeStep(live, handoff, step, {
    details: { actorName: participant.person.name },
    changes: { patientRequested: wantsAnother },
  })
  return { ok: true }
}

/** What the patient decides when the specialist has dropped and no doctor is there. */
export const patientHandlers: Handlers = {
  'telehealth:patient-eligibility': (_, { live, room, id }) => {
    const handoff = currentHandoffOf(live.platform, room)
    return { eligible: handoff !== null && isItsPatient(handoff, room, id) }
  },
  'telehealth:patient-request-specialist': ({ handoffId }, caller) =>
    choose(caller, handoffId, ['pending', 'patient_requested']),
  'telehealth:patient-end-visit': ({ handoffId }, caller) =>
    choose(caller, handoffId, ['ended', 'patient_ended']),
}
