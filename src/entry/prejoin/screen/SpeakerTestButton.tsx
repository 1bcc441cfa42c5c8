/*
 * A button that starts the speaker test and swaps its icon for a level meter while the tone plays.
 * Level, playing state and start all come from `useSpeakerTest`.
 */
import { Volume2 } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { AudioLevelMeter } from '@/realtime/local-media/devices/controls/AudioLevelMeter'
import { useSpeakerTest } from '@/realtime/local-media/devices/controls/useSpeakerTest'

const TEST_VOLUME = 0.25

/** Plays a tone, and shows it while it plays. */
export function SpeakerTestButton() {
  const t = useTranslation()
  // The button stays enabled during playback, so `play` can be called again before the tone has
  // ended.
  const { level, isPlaying, play } = useSpeakerTest(TEST_VOLUME)
  return (
    <Button type="button" variant="outline" className="font-normal" onClick={play}>
      {isPlaying ? (
        <AudioLevelMeter level={level} label={t('Speaker level')} bars={4} className="size-4 gap-px" />
      ) : (
        <Volume2 className="text-muted-foreground" />
      )}
      {t('Test speaker')}
    </Button>
  )
}
