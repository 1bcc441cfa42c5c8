/*
 * Offers the person's own hand as a toggle and passes the press to handleRaiseHand, which reads
 * the status again and decides whether to raise or lower.
 */
import { Hand } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { StudioControl } from '../controls/StudioControl'
import { useStudio, useStudioRole } from '../state/useStudio'
import { handleRaiseHand, useOwnStatus } from './ownStatus'

/** The hand in one press, for those who have to ask for the floor. */
export function HandControl() {
  const t = useTranslation()
  const studio = useStudio()
  const { canPresent } = useStudioRole()
  const { isHandRaised, raiseHandEnabled } = useOwnStatus()
  // Somebody who may present still gets the control while their hand is up, so they can take it
  // down.
  if (canPresent && !isHandRaised) return null
  return (
    <StudioControl
      icon={Hand}
      caption={t('Hand')}
      label={isHandRaised ? t('Lower hand') : t('Raise Hand')}
      tone={isHandRaised ? 'warning' : 'plain'}
      unavailableReason={isHandRaised || raiseHandEnabled ? null : t('Raise hand is disabled by the host')}
      onClick={() => handleRaiseHand(studio)}
    />
  )
}
