/*
 * Picks at most one notice from the share's state and the media session, and lets its button act
 * on the share. The checks run in order of urgency, so a share that is both reconnecting and
 * frozen shows only the reconnecting notice.
 */
import { AudioLines, Pause } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StudioNotice } from '../../controls/StudioNotice'
import { useStudio } from '../../state/useStudio'
import { shareOf } from './StudioShare'

/**
 * Tells the person sharing what the stage doesn't show: that the share is stuck, frozen, or only
 * sound.
 */
export default function ShareNotice() {
  const t = useTranslation()
  const studio = useStudio()
  const share = shareOf(studio)
  const { own, isLive, isFrozen } = useLive(share.state)
  const isReconnecting = useLive(studio.media, (media) => media.screenShareReconnecting)
  // A share that is captured but not yet confirmed by the room gets no notice here.
  if (!isLive) return null
  if (isReconnecting) return <StudioNotice severity="warning" title={t('Reconnecting your share…')} />
  if (isFrozen) {
    return (
      <StudioNotice icon={Pause} severity="warning" title={t('Your screen is frozen for viewers')}>
        <Button size="sm" onClick={() => void share.toggleFreeze()}>
          {t('Resume for Viewers')}
        </Button>
      </StudioNotice>
    )
  }
  // A moving picture share needs no notice. What remains is sound alone, where
  // `stopStudioSharedAudio` ends the whole share.
  if (!own?.audioOnly) return null
  return (
    <StudioNotice icon={AudioLines} title={t("You're sharing computer audio")}>
      <Button size="sm" variant="outline" onClick={() => void share.stopStudioSharedAudio()}>
        {t('Stop shared audio')}
      </Button>
    </StudioNotice>
  )
}
