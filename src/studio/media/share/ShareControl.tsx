/*
 * Draws the share button from live studio state and passes its press to the studio's one share
 * object, which decides whether to start, stop or explain. Where the page can capture the screen
 * and the client has no native share, the same button is wrapped with an options menu that is
 * loaded lazily.
 */
import { ScreenShare, ScreenShareOff } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { canCaptureScreen, hasNativeScreenShare } from '@/realtime/local-media/screen/screenSupport'
import { StudioControl } from '../../controls/StudioControl'
import { WithOptions } from '../../controls/WithOptions'
import { useStudio } from '../../state/useStudio'
import { shareDenialOf } from './shareRights'
import { shareOf } from './StudioShare'

const ShareMenu = lazyPage(() => import('./ShareMenu'))

/** Starts and stops the screen share. Where that is not possible, a press says why. */
export default function ShareControl() {
  const t = useTranslation()
  const studio = useStudio()
  const share = shareOf(studio)
  // A computer-audio share has `audioOnly` true and no share gives undefined, so both read as off
  // and a press starts a screen share. `own` is set before the room confirms, so the button
  // already offers to stop during publishing.
  const { isOn, isStarting } = useLive(share.state, ({ own, isStarting }) => ({
    isOn: own?.audioOnly === false,
    isStarting,
  }))
  const isJoined = useLive(studio.media, ({ joined }) => joined)
  // While the rights are still loading this is false, so the button is not dimmed before a real
  // denial is known.
  const isDenied = useLive(studio.room, () => (shareDenialOf(studio) ?? 'loading') !== 'loading')
  const label = isOn ? t('Stop sharing') : t('Share screen')
  const client = useLive(studio.media, ({ rtcClient }) => rtcClient)
  // A denied button is dimmed but not disabled, because the press is what brings up the reason. It
  // also stays enabled while a share is on, so that one can be stopped even when `joined` has
  // turned false.
  const control = (
    <StudioControl
      icon={isOn ? ScreenShareOff : ScreenShare}
      caption={isOn ? t('Stop') : t('Share')}
      label={label}
      tooltip={`${label} (Alt+S)`}
      aria-keyshortcuts="Alt+S"
      tone={isOn ? 'on' : 'plain'}
      isBusy={isStarting}
      disabled={!isJoined && !isOn}
      className={isDenied || !canCaptureScreen(client) ? '*:opacity-50' : undefined}
      onClick={() => void share.toggleStudioScreenShare()}
    />
  )
  if (!canCaptureScreen() || hasNativeScreenShare(client)) return control
  return (
    <WithOptions label={t('Share Options')} renderOptions={(close) => <ShareMenu onChosen={close} />}>
      {control}
    </WithOptions>
  )
}
