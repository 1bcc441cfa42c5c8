/*
 * Synthesizes a short chime with the Web Audio API, on one `AudioContext` that is created at the
 * first chime and then reused.
 */
import { getNotificationSoundGate } from '@/lib/platform/notificationSoundGate'

const NOTES = [
  { frequency: 880, afterS: 0.01 },
  { frequency: 1318.5, afterS: 0.14 },
] as const
/**
 * An exponential ramp can't reach zero, so the notes fade from and to this value.
 */
const SILENCE = 0.0001
const LOUDNESS = 0.18

let context: AudioContext | null = null

function playNote(audio: AudioContext, frequency: number, startS: number): void {
  const tone = audio.createOscillator()
  const volume = audio.createGain()
  tone.type = 'sine'
  tone.frequency.value = frequency
  volume.gain.setValueAtTime(SILENCE, startS)
  volume.gain.exponentialRampToValueAtTime(LOUDNESS, startS + 0.02)
  volume.gain.exponentialRampToValueAtTime(SILENCE, startS + 0.5)
  tone.connect(volume).connect(audio.destination)
  tone.start(startS)
  // The fade ends at 0.5 s; stopping a little later avoids a click.
  tone.stop(startS + 0.55)
}

/** Plays two notes when a guest arrives. */
export function playArrivalChime(): void {
  if (getNotificationSoundGate() || typeof AudioContext === 'undefined') return
  try {
    context ??= new AudioContext()
    const audio = context
    // A browser may refuse to start audio before the user has touched the page; that rejection is
    // swallowed.
    void audio.resume().catch(() => {})
    for (const { frequency, afterS } of NOTES) playNote(audio, frequency, audio.currentTime + afterS)
  } catch {
    // The list on the screen shows the guest anyway.
  }
}
