import { text } from '@/lib/language/translate'

/** A specialist is still with the patient: the room is tried again until it is free. */
export const CLINIC_ROOM_BUSY = 'warm_handoff_room_in_use'

const MESSAGES: ReadonlyMap<string, string> = new Map([
  [
    'telehealth_sales_visit_denied',
    text(
      "Patient visits are open to clinical staff only. To join a doctor's call, use the Claim this call link in the handoff email.",
    ),
  ],
  [
    'telehealth_clinician_sales_denied',
    text('Next-step conversations are handled by the clinic team, not from the visit side.'),
  ],
  [
    'telehealth_role_required',
    text('Your account has no clinic role yet. Ask the clinic owner to assign one.'),
  ],
  [
    'telehealth_patient_unverified',
    text('We could not confirm this conversation belongs to you. Ask the clinic for a new link.'),
  ],
  ['telehealth_sales_unclaimed', text('This conversation is claimed by someone else on the team.')],
  ['telehealth_sales_not_ready', text('This conversation is not open yet.')],
  ['telehealth_visit_ended', text('This visit has already ended.')],
  ['visit_ended', text('This visit has ended. Ask your provider for a new link.')],
  ['telehealth_disabled', text('Clinic visits are not enabled for this account.')],
  ['telehealth_join_denied', text('You do not have access to this room.')],
  ['telehealth_not_applicable', text('This room is not part of the clinic flow.')],
  ['telehealth_offer_not_live', text('That offer is no longer open.')],
  [
    CLINIC_ROOM_BUSY,
    text(
      'A specialist is still with your patient in this Clinic Room, so it is busy until they finish. Wait here and you will be taken in the moment it is free.',
    ),
  ],
])

const TITLES: ReadonlyMap<string, string> = new Map([
  ['visit_ended', text('This visit has ended')],
  [CLINIC_ROOM_BUSY, text('This Clinic Room is busy')],
])

/** Why a clinic's rule keeps somebody out, in English; null for a code that is none of those rules. */
export const telehealthRefusalMessage = (code: string | null | undefined): string | null =>
  MESSAGES.get(code?.trim() ?? '') ?? null

/** The heading for such a refusal, where it has one of its own. */
export const telehealthRefusalTitle = (code: string | null | undefined): string | null =>
  TITLES.get(code?.trim() ?? '') ?? null
