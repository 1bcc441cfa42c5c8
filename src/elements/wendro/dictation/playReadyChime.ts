const READY_CHIME = { hertz: 880, seconds: 0.12, peakGain: 0.05 }
const ATTACK_SECONDS = 0.015
const TAIL_SECONDS = 0.02

/** Call it within a press, or the browser won't let the context play later. Null without audio. */
export function openChimeContext(): AudioContext | null {
  try {
    const context = new AudioContext()
    void context.resume().catch(() => {})
    return context
  } catch {
    return null
  }
}

function sound(context: AudioContext): void {
  const { currentTime: now } = context
  const tone = new OscillatorNode(context, { frequency: READY_CHIME.hertz })
  const volume = new GainNode(context, { gain: 0 })
  volume.gain
    .setValueAtTime(0, now)
    .linearRampToValueAtTime(READY_CHIME.peakGain, now + ATTACK_SECONDS)
    .exponentialRampToValueAtTime(0.0001, now + READY_CHIME.seconds)
  tone.connect(volume).connect(context.destination)
  tone.start(now)
  tone.stop(now + READY_CHIME.seconds + TAIL_SECONDS)
}

/** One short tone that says "speak now", as soon as the context runs. It never fails. */
export async function playReadyChime(context: AudioContext | null): Promise<void> {
  try {
    if (context && context.state !== 'running') await context.resume()
    if (context?.state === 'running') sound(context)
  } catch {
    // Dictation works without the tone.
  }
}
