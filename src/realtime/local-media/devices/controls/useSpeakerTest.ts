/*
 * Runs the speaker test for a component and hands out its loudness, its running state and a `play`
 * function. A press while a test is shown as running does nothing, and a failed test ends in a
 * toast.
 */
import { useState } from 'react'
import { useStillWanted } from '@/lib/async/useStillWanted'
import { translate } from '@/lib/language/translate'
import { createLive, type Live } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import { chosenSpeaker } from '../memory/speaker'
import { runSpeakerTest } from './audioLevels'

/** The test tone on the chosen speaker, one at a time. */
export function useSpeakerTest(volume: number): {
  level: Live<number>
  isPlaying: boolean
  play: () => void
} {
  const [level] = useState(() => createLive(0))
  const tests = useStillWanted()
  const [isPlaying, setIsPlaying] = useState(false)

  const play = async () => {
    if (isPlaying) return
    setIsPlaying(true)
    // The speaker is read at the press, so a new choice counts from the next test. Failure arrives
    // as `false`, not as an exception, so the line below still runs.
    const wasPlayed = await runSpeakerTest(chosenSpeaker.get(), volume, level.set, tests.begin())
    setIsPlaying(false)
    if (!wasPlayed) toast(translate('The test sound could not play. Pick a different speaker and try again.'))
  }
  return { level, isPlaying, play }
}
