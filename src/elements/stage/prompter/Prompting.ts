import { createLiveRecord } from '@/lib/live/Live'
import {
  PROMPTER_FOLLOW_FACTORS,
  PROMPTER_SPEED,
  scrollSpeedForWpm,
  type PrompterSettings,
} from '../../records/prompter'
import { VoicePacer } from './VoicePacer'

/** "armed" waits for the speaker's first word. */
type PrompterRun = { at: 'paused' | 'armed' | 'scrolling' } | { at: 'counting'; seconds: number }

const withinSpeeds = (speed: number) =>
  Math.min(PROMPTER_SPEED.max, Math.max(PROMPTER_SPEED.min, Math.round(speed)))

/** Whether a script runs, and how fast: at the set speed, or at the speaker's pace. */
export class Prompting {
  readonly voice = new VoicePacer()
  readonly state
  readonly #settings: PrompterSettings
  #countdown?: ReturnType<typeof setTimeout>

  constructor(settings: PrompterSettings) {
    this.#settings = settings
    this.state = createLiveRecord<{ run: PrompterRun; speed: number; followsVoice: boolean }>({
      run: { at: 'paused' },
      speed: withinSpeeds(settings.scrollSpeed),
      followsVoice: false,
    })
    this.voice.measured.subscribe((wpm) => this.#follow(wpm))
  }

  readonly play = (): void => this.#countDown(Math.round(this.#settings.countdownSeconds))

  /** Also ends the listening: the microphone is open only while the script needs it. */
  readonly pause = (): void => {
    clearTimeout(this.#countdown)
    this.voice.stop()
    this.state.patch({ run: { at: 'paused' } })
  }

  readonly changeSpeed = (by: number): void =>
    this.state.patch({ speed: withinSpeeds(this.state.get().speed + by) })

  /** Switches following the speaker's voice. If the script is paused, the first word starts it. */
  readonly toggleVoice = (): void => {
    const { followsVoice, run } = this.state.get()
    this.state.patch({ followsVoice: !followsVoice })
    if (followsVoice) return run.at === 'armed' ? this.pause() : this.voice.stop()
    if (run.at === 'paused') this.state.patch({ run: { at: 'armed' } })
    if (run.at !== 'counting') this.voice.start(this.#settings.voiceLanguage)
  }

  #countDown(seconds: number): void {
    clearTimeout(this.#countdown)
    if (seconds > 0) {
      this.voice.stop()
      this.state.patch({ run: { at: 'counting', seconds } })
      this.#countdown = setTimeout(() => this.#countDown(seconds - 1), 1000)
      return
    }
    this.state.patch({ run: { at: 'scrolling' } })
    if (this.state.get().followsVoice && this.voice.state.get().status === 'idle')
      this.voice.start(this.#settings.voiceLanguage)
  }

  #follow(wpm: number): void {
    const { speed, run } = this.state.get()
    this.changeSpeed(
      (scrollSpeedForWpm(wpm) - speed) * PROMPTER_FOLLOW_FACTORS[this.#settings.voiceFollowSensitivity],
    )
    if (run.at === 'armed') this.state.patch({ run: { at: 'scrolling' } })
  }
}
