// oxlint-disable jsx-a11y/media-has-caption -- a host's own file comes without a track of captions
import { RotateCcw } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { createLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { TimelineBars } from '../../editors/audio/AudioPreviewTimeline'
import { DEFAULT_AUDIO_VOLUME, readAudio } from '../../records/media/audio'
import { PlayButton, PreviewDialog, SeekBar, VolumeBar, type PreviewProps } from './previewParts'
import { usePreviewPlayer, type PreviewSound } from './usePreviewPlayer'

/** It stays from one preview to the next. */
const chosenSound = createLive<PreviewSound>({ volume: DEFAULT_AUDIO_VOLUME, isMuted: false })

/** Lets the host listen to an audio element before anybody else does. */
export default function AudioPreviewModal(props: PreviewProps) {
  const t = useTranslation()
  // Turns the element's loose data into audio settings; its file address feeds the player and the
  // rest shapes the bars.
  const audio = readAudio(props.element.data)
  const sound = useLive(chosenSound)
  // `media` is spread onto the audio element, and the rest is what the controls below use. The
  // sound goes in here and is changed through VolumeBar, which writes to the shared value; that
  // renders this preview again with the new sound.
  const { media, ...player } = usePreviewPlayer<HTMLAudioElement>(audio.file_url, sound)
  // Also starts the playback when it was paused, as it does not merely jump back.
  const restart = () => {
    player.seek(0)
    player.play()
  }
  // The played share runs from 0 to 1: 30 seconds into a length of 120 gives 0.25. While the
  // length is still 0 the share is set to 0, as the division would give NaN.
  return (
    <PreviewDialog {...props} note={t('Preview')} className="max-w-md">
      <audio {...media} />
      <div role="img" aria-label={t('Audio Preview Timeline')} className="rounded-xl bg-muted/60 p-4">
        <TimelineBars
          audio={audio}
          played={player.length ? player.position / player.length : 0}
          className="h-20"
        />
      </div>
      <SeekBar player={player} />
      <div className="flex items-center gap-2">
        <PlayButton player={player} />
        <Button variant="ghost" size="icon" aria-label={t('Restart')} onClick={restart}>
          <RotateCcw aria-hidden />
        </Button>
        <VolumeBar sound={sound} onChange={chosenSound.set} />
      </div>
      <Button variant="outline" onClick={props.onClose}>
        {t('Close Preview')}
      </Button>
    </PreviewDialog>
  )
}
