import { logger } from '@/lib/logging/logger'
import { isMobileRuntime } from '@/lib/platform/device'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

/** Too low and too quiet to hear, yet enough for the browser to count the tab as playing. */
const TONE = { frequency: 30, gain: 0.0015 }

interface KeepAliveOptions {
  /** Changes of the tone's state are logged under this name. */
  logLabel?: string
  allowOnMobile?: boolean
}

/** Keeps the browser from throttling this tab in the background, until the signal aborts. Phones are spared. */
export function keepTabAlive(signal: AbortSignal, { logLabel, allowOnMobile }: KeepAliveOptions = {}): void {
  const isSpared = isMobileRuntime() && !allowOnMobile && BUILD_ENV.MOBILE_TAB_KEEPALIVE !== '1'
  if (signal.aborted || isSpared || typeof AudioContext === 'undefined') return
  const log = (level: 'info' | 'warn', ...words: unknown[]) => {
    if (logLabel && !signal.aborted) logger[level](`[TabKeepAlive:${logLabel}]`, ...words)
  }
  try {
    const context = new AudioContext()
    signal.addEventListener('abort', () => void context.close().catch(() => null))
    const tone = new OscillatorNode(context, { frequency: TONE.frequency })
    tone.connect(new GainNode(context, { gain: TONE.gain })).connect(context.destination)
    tone.start()

    const logState = (reason: string) => log('info', `AudioContext.state=${context.state} (${reason})`)
    const resume = () => {
      if (context.state !== 'suspended') return
      context.resume().catch((error: unknown) => log('warn', 'AudioContext.resume() failed:', error))
    }
    context.addEventListener('statechange', () => logState('statechange'), { signal })
    for (const type of ['pointerdown', 'keydown', 'pageshow'])
      window.addEventListener(type, resume, { signal })
    document.addEventListener('visibilitychange', resume, { signal })
    logState('start')
    resume()
  } catch (error) {
    log('warn', 'init failed:', error)
  }
}
