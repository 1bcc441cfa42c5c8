const SILENT = 0.0001
const ATTACK_SECONDS = 0.015
const TAIL_SECONDS = 0.05

interface Tone {
  /** In Hz. */
  frequency: number
  /** In seconds from now. */
  startAt: number
  /** In seconds. */
  duration: number
  gain?: number
}

/** Plays one sine tone that swells and dies away. */
export function playTone(context: AudioContext, { frequency, startAt, duration, gain = 0.08 }: Tone): void {
  const start = context.currentTime + startAt
  const oscillator = context.createOscillator()
  const volume = context.createGain()
  oscillator.type = 'sine'
  oscillator.frequency.value = frequency
  volume.gain.setValueAtTime(SILENT, start)
  volume.gain.exponentialRampToValueAtTime(gain, start + ATTACK_SECONDS)
  volume.gain.exponentialRampToValueAtTime(SILENT, start + duration)
  oscillator.connect(volume).connect(context.destination)
  oscillator.start(start)
  oscillator.stop(start + duration + TAIL_SECONDS)
}
