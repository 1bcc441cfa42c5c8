/*
 * Draws the controls of the prompter: start and pause, rewind, speed, voice pacing, and a note on
 * how the speech recognition is doing. The bar reads the live state of `prompting` and sends
 * presses back to it, keeping no state of its own; rewinding goes to the owner through `onRewind`.
 */
import { AudioLines, Minus, Pause, Play, Plus, RotateCcw } from 'lucide-react'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { PROMPTER_SPEED } from '../../records/prompter'
import { BarButton } from '../playback/barControls'
import type { Prompting } from './Prompting'

const SPEED_STEP = 5
/** From this difference to the target rate on, the bar shows a hint. */
const OFF_PACE = 0.15

/**
 * Keyed by the status of the voice. Only the "tracking" text has a place for the word count.
 */
const VOICE_NOTES = {
  idle: '',
  listening: text('Listening…'),
  calibrating: text('Measuring your pace…'),
  tracking: text('{count} words a minute'),
  unsupported: text('This browser has no speech recognition.'),
  blocked: text('Speech recognition is not allowed.'),
  error: text('Speech recognition is not working.'),
}

function VoiceNote({ prompting, targetWpm }: { prompting: Prompting; targetWpm: number }) {
  const t = useTranslation()
  const { status, wpm } = useLive(prompting.voice.state)
  // An armed script waits for the first words, so "listening" gets a different text then.
  const isArmed = useLive(prompting.state, ({ run }) => run.at === 'armed')
  const isTrouble = status === 'unsupported' || status === 'blocked' || status === 'error'
  // The relative distance from the target: 150 words at a target of 120 give 0.25 and "Slow down",
  // 96 give -0.2 and "Speed up", and 130 stay within the tolerance. Without a measured rate or a
  // positive target it is 0, which shows no hint and avoids dividing by zero.
  const off = status === 'tracking' && wpm && targetWpm > 0 ? wpm / targetWpm - 1 : 0
  return (
    <p
      className={`grow px-2 text-right text-xs tabular-nums ${isTrouble ? 'text-stage-warning' : 'text-white/70'}`}
    >
      {isArmed && status === 'listening'
        ? t('Start speaking to begin')
        : t(VOICE_NOTES[status], { count: wpm ?? 0 })}
      {Math.abs(off) > OFF_PACE && (
        <span className="ml-2 font-semibold text-stage-warning">
          {off > 0 ? t('Slow down') : t('Speed up')}
        </span>
      )}
    </p>
  )
}

interface PrompterControlsProps {
  prompting: Prompting
  /**
   * Used just for the pace hint; it does not change the scroll speed here.
   */
  targetWpm: number
  onRewind: () => void
}

/** The bar under the script. */
export function PrompterControls({ prompting, targetWpm, onRewind }: PrompterControlsProps) {
  const t = useTranslation()
  const { run, speed, followsVoice } = useLive(prompting.state)
  // The countdown counts as running, so the button can already pause it. While armed, the button
  // still offers to start.
  const isRunning = run.at === 'scrolling' || run.at === 'counting'
  // The speed buttons send a difference of 5, not a new value, and are disabled once the speed
  // reaches the limit on their side.
  return (
    <footer className="flex flex-wrap items-center gap-1 border-t border-white/10 bg-stage-tile p-1.5">
      <BarButton
        icon={isRunning ? Pause : Play}
        tone="main"
        title={isRunning ? t('Pause scrolling') : t('Start scrolling')}
        onClick={isRunning ? prompting.pause : prompting.play}
      />
      <BarButton icon={RotateCcw} title={t('Back to the top')} onClick={onRewind} />
      <BarButton
        icon={Minus}
        title={t('Scroll slower')}
        disabled={speed <= PROMPTER_SPEED.min}
        onClick={() => prompting.changeSpeed(-SPEED_STEP)}
      />
      <span title={t('Scroll speed')} className="min-w-6 text-center text-sm font-semibold tabular-nums">
        {speed}
      </span>
      <BarButton
        icon={Plus}
        title={t('Scroll faster')}
        disabled={speed >= PROMPTER_SPEED.max}
        onClick={() => prompting.changeSpeed(SPEED_STEP)}
      />
      <BarButton
        icon={AudioLines}
        tone={followsVoice ? 'main' : undefined}
        title={t('The script follows your speaking pace')}
        aria-pressed={followsVoice}
        onClick={prompting.toggleVoice}
      >
        {t('Voice pacing')}
      </BarButton>
      <VoiceNote prompting={prompting} targetWpm={targetWpm} />
    </footer>
  )
}
