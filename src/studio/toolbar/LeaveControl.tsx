/*
 * Draws one leave button whose look is the same for all, while `canManage` decides what a press
 * does: leave at once, or open the menu with the ways out.
 */
import { PhoneOff } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { openedByPress } from '../controls/openedByPress'
import { StudioControl } from '../controls/StudioControl'
import { leaveRoom } from '../session/leaving/leaveRoom'
import { useStudio, useStudioRole } from '../state/useStudio'

const WaysOutMenu = openedByPress('menu', () => import('./WaysOutMenu'))

/** The way out. Those who run the room choose between leaving it and ending it. */
export function LeaveControl() {
  const t = useTranslation()
  const studio = useStudio()
  const { canManage } = useStudioRole()
  const look = { icon: PhoneOff, caption: t('Leave'), tone: 'danger' } as const
  if (!canManage) return <StudioControl {...look} onClick={() => void leaveRoom(studio)} />
  // The trigger's props come last, so they win over `look`.
  return <WaysOutMenu renderTrigger={(props) => <StudioControl {...look} {...props} />} />
}
