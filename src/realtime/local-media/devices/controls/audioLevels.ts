import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import { canChooseSpeaker, sinkIdOf } from '../memory/speaker'

/** Takes a level from 0 to 100. */
export type OnLevel = (level: number) => void

const TONE_SECONDS = 1.2

export const canMeasureSound = (): boolean => typeof AudioContext !== 'undefined'

/** Reads a level with every frame of the display, until the signal aborts. */
export function followLevel(read: () => number, onLevel: OnLevel, signal: AbortSignal): void {
  const onFrame = () => {
    if (signal.aborted) return
    onLevel(Math.min(100, Math.round(read())))
    requestAnimationFrame(onFrame)
  }
  onFrame()
}

function followAnalyser(analyser: AnalyserNode, onLevel: OnLevel, signal: AbortSignal) {
  const bins = new Uint8Array(analyser.frequencyBinCount)
  const read = () => {
    analyser.getByteFrequencyData(bins)
    return (bins.reduce((sum, bin) => sum + bin, 0) / bins.length / 255) * 100
  }
  followLevel(read, onLevel, signal)
}

/** Tells how loud a microphone's capture is, until the signal aborts. */
export function followCaptureLevel(capture: MediaStreamTrack, onLevel: OnLevel, signal: AbortSignal): void {
  if (!canMeasureSound() || signal.aborted) return
  const context = new AudioContext()
  signal.addEventListener('abort', () => void context.close())
  const analyser = new AnalyserNode(context, { fftSize: 256, smoothingTimeConstant: 0.5 })
  context.createMediaStreamSource(new MediaStream([capture])).connect(analyser)
  const resume = () => void context.resume().catch(() => undefined)
  // Some browsers start no audio graph before the page was touched.
  window.addEventListener('pointerup', resume, { signal, once: true })
  resume()
  followAnalyser(analyser, onLevel, signal)
}

/** A tone that rises by an octave and falls back. */
function startTone(context: AudioContext, volume: number): AudioNode {
  const now = context.currentTime
  const tone = new OscillatorNode(context)
  tone.frequency
    .setValueAtTime(440, now)
    .linearRampToValueAtTime(880, now + 0.5)
    .linearRampToValueAtTime(440, now + 1)
  const envelope = new GainNode(context)
  envelope.gain.setValueAtTime(0, now).linearRampToValueAtTime(volume, now + 0.1)
  envelope.gain.setValueAtTime(volume, now + 0.9).linearRampToValueAtTime(0, now + TONE_SECONDS)
  tone.start(now)
  tone.stop(now + TONE_SECONDS)
  return tone.connect(envelope)
}

/** Plays through a media element: some browsers let a page choose the speaker only there. */
async function openOutput(context: AudioContext, speakerId: string, signal: AbortSignal): Promise<AudioNode> {
  if (!canChooseSpeaker() || !sinkIdOf(speakerId)) return context.destination
  const output = context.createMediaStreamDestination()
  const player = new Audio()
  player.srcObject = output.stream
  signal.addEventListener('abort', () => (player.srcObject = null))
  await player.setSinkId(sinkIdOf(speakerId))
  await player.play()
  return output
}

/** Plays the test tone on a speaker; false when that speaker did not take it. */
export async function runSpeakerTest(
  speakerId: string,
  volume: number,
  onLevel: OnLevel,
  signal: AbortSignal,
) {
  const test = new AbortController()
  let context: AudioContext | undefined
  try {
    context = new AudioContext()
    void context.resume().catch(() => undefined)
    const output = await openOutput(context, speakerId, test.signal)
    // Few bands: a single tone would hardly move the mean of many.
    const analyser = new AnalyserNode(context, { fftSize: 32 })
    startTone(context, volume).connect(analyser).connect(output)
    followAnalyser(analyser, onLevel, test.signal)
    await wait(TONE_SECONDS * 1000, signal)
    return true
  } catch (error) {
    logger.warn('Speaker test failed:', error)
    return false
  } finally {
    test.abort()
    void context?.close()
    onLevel(0)
  }
}
