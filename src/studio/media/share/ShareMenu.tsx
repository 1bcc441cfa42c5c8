/*
 * Connects the options menu to the share's state, the media session and the stored sound settings.
 * Each choice closes the menu and then calls a method of the share, whose state change redraws the
 * menu.
 */
import { useLive } from '@/lib/live/useLive'
import { ShareOptionsMenu } from '@/realtime/local-media/screen/ShareOptionsMenu'
import { useStudio } from '../../state/useStudio'
import { shareSoundSettings } from './shareSoundSettings'
import { shareOf } from './StudioShare'

/** The share's options, joined to the page. */
export default function ShareMenu({ onChosen }: { onChosen: () => void }) {
  const studio = useStudio()
  const share = shareOf(studio)
  const { own, isLive, isFrozen, addVideo } = useLive(share.state)
  const hasSharedAudio = useLive(studio.media, (media) => media.hasSharedAudio)
  // `own` exists before the share is live, so freezing and stopping the sound are offered only
  // after the room's confirmation, and not for a share of sound alone.
  const showsScreen = isLive && !own?.audioOnly
  // The action is called in the same turn as the press, because browsers open the screen picker
  // only for a fresh one.
  const choose = (action: () => Promise<void>) => {
    onChosen()
    void action()
  }
  return (
    <ShareOptionsMenu
      settings={useLive(shareSoundSettings)}
      onSettingsChange={shareSoundSettings.patch}
      onShare={(type) => choose(() => share.startStudioScreenShare(type))}
      isSharing={own !== null}
      isFrozen={isFrozen}
      onToggleFreeze={showsScreen ? () => choose(share.toggleFreeze) : undefined}
      onStopSharedAudio={
        showsScreen && hasSharedAudio ? () => choose(share.stopStudioSharedAudio) : undefined
      }
      canAddVideo={addVideo !== null}
    />
  )
}
