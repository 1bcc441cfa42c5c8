import { text } from '@/lib/language/text'

/**
 * Who comes to a doctor's patients without knocking is for those to decide who see patients, too. All
 * others read this when they try, in the settings of a room or its events, and in the running meeting.
 */
export const DOCTORS_DECIDE = {
  unlocking: text('Only the owner and clinicians can switch off this room’s waiting room or password.'),
  unlockingByPreset: text(
    'Doctors’ rooms have their waiting room by this preset. Only the owner and clinicians can switch it off.',
  ),
  launching: text('Only the owner and clinicians can turn a meeting in this room into a webinar.'),
  opening: text('Only the owner and clinicians can open this appointment to people who register.'),
  addresses: text(
    'Patients may still have links to this address. Only the owner and clinicians can give it to this room.',
  ),
  /** Co-hosts pass the waiting room. */
  outsideCoHosts: text(
    'Only the owner and clinicians can name co-hosts from outside the team for this room.',
  ),
}
