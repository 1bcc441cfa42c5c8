import { Globe, Lock, Users } from 'lucide-react'
import { text } from '@/lib/language/text'

/** Who may open a recording's link, in words. */
export const ACCESS_LEVELS = {
  private: {
    icon: Lock,
    label: text('Private'),
    description: text('Only the owner can open this recording.'),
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
