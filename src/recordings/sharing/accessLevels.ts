/*
 * Holds the wording and icons for the levels at which a recording can be opened, and picks the
 * sentence that tells who can watch. The table is keyed by access type and is also what the
 * sharing dialog builds its choices from, in this order. `describeAccess` departs from the table
 * where a private recording can be watched by more people than its level suggests.
 */
import { Globe, Lock, Users } from 'lucide-react'
import { text } from '@/lib/language/text'
import type { Recording } from '../record/recording'

/** Who may open a recording's link, in words. */
export const ACCESS_LEVELS = {
  private: {
    icon: Lock,
    label: text('Private{#recording}'),
    description: text(
      'The link is off. Only you, the admins of its room and the co-hosts of its webinar can open this recording.',
    ),
  },
  registered: {
    icon: Users,
    label: text('Authenticated Viewers'),
    description: text('Share link is enabled for signed-in Halvo Studio viewers.'),
  },
  public: {
    icon: Globe,
    label: text('Public Link'),
    description: text('Anyone with the share link can open the recording.'),
  },
}

export const OPEN_TO_REGISTRANTS = text(
  'People who registered for the event can watch this recording, even while its link is private.',
)

const OPEN_BY_SUPPORT_LINK = text(
  'Your own link is off, but support has made one for this recording. Whoever has it can watch, until you save the sharing settings.',
)

/** Who can watch a recording at a level of access, its own unless another is named. */
export function describeAccess(recording: Recording, level = recording.access_type): string {
  // The support link is checked first, so a private recording that has one and is also a
  // registrants' replay gets the support sentence. At 'public' or 'registered' both flags are
  // ignored and the table's description is used.
  if (level === 'private' && recording.hasSupportLink === true) return OPEN_BY_SUPPORT_LINK
  return level === 'private' && recording.isRegistrantsReplay === true
    ? OPEN_TO_REGISTRANTS
    : ACCESS_LEVELS[level].description
}
