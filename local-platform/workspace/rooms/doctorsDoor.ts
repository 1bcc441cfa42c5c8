import { text } from '@/lib/language/text'

/**
 * Who comes to a doctor's patients without knocking is for those to decide who see patients, too. All
 * others read this when they try, in the settings of a room or its events, and in the running meeting.
 */
export const DOCTORS_DECIDE = {
  unlocking: text('Only the owner and clinicians can switch off this room’s waiting room or password.'),
  /** Co-hosts pass the waiting room. */
  outsideCoHosts: text(
    'Only the owner and clinicians can name co-hosts from outside the team for this room.',
  ),
}
