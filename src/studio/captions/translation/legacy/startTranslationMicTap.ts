/*
 * Builds an audio graph that cuts a microphone track into encoded frames and hands them to
 * `onFrame`. It prefers an audio worklet and falls back to a script processor on the page's own
 * thread; both use `PcmFramer` and return the same pair of node and mute switch. The caller must
 * unmute the tap before frames come, and close it to release the context.
 */
import { TRANSLATION_SAMPLE_RATE } from '@protocol/room/translation'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import { PcmFramer } from './PcmFramer'
import workletAddress from './translationTap.worklet?worker&url'

/**
 * Must be a power of two. At 1,600 samples a frame, one buffer fills two frames and leaves 896
 * samples for the next.
 */
const SCRIPT_BUFFER_SAMPLES = 4_096

/** It starts muted. Once closed, it stays so. */
export interface TranslationMicTap {
  setMuted: (muted: boolean) => void
  close: () => Promise<void>
}

interface TapOptions {
  mediaStreamTrack: MediaStreamTrack | null
  onFrame: (frame: ArrayBuffer) => void
}

const ignore = () => {}

async function tapByWorklet(context: AudioContext, onFrame: TapOptions['onFrame']) {
  await context.audioWorklet.addModule(workletAddress)
  const node = new AudioWorkletNode(context, 'translation-tap', {
    channelCount: 1,
    channelCountMode: 'explicit',
  })
  node.port.addEventListener('message', ({ data }: MessageEvent<ArrayBuffer>) => onFrame(data))
  // A port that is listened to with `addEventListener` delivers nothing until it is started.
  node.port.start()
  // The message crosses to the audio thread, so a few frames can still arrive after a mute.
  return { node, setMuted: (muted: boolean) => node.port.postMessage({ type: 'mute', muted }, []) }
}

function tapByScript(context: AudioContext, onFrame: TapOptions['onFrame']) {
  const framer = new PcmFramer(onFrame)
  const node = context.createScriptProcessor(SCRIPT_BUFFER_SAMPLES, 1, 1)
  node.onaudioprocess = ({ inputBuffer }) => framer.add(inputBuffer.getChannelData(0))
  // A script processor runs only while it leads to the output.
  const silence = context.createGain()
  silence.gain.value = 0
  node.connect(silence).connect(context.destination)
  return { node, setMuted: (muted: boolean) => framer.setMuted(muted) }
}

/** Turns a microphone into the frames that the legacy transport sends; null without a track or an audio context. */
export async function startTranslationMicTap({
  mediaStreamTrack,
  onFrame,
}: TapOptions): Promise<TranslationMicTap | null> {
  if (!mediaStreamTrack || typeof AudioContext === 'undefined') return null
  const context = new AudioContext({ sampleRate: TRANSLATION_SAMPLE_RATE })
  let isClosed = false
  const deliver = (frame: ArrayBuffer) => {
    if (!isClosed) onFrame(frame)
  }
  try {
    if (context.state === 'suspended') await context.resume().catch(ignore)
    const source = context.createMediaStreamSource(new MediaStream([mediaStreamTrack]))
    // Being async, `tapByWorklet` turns a missing `audioWorklet` into a rejection too, so that
    // also leads to the fallback.
    const { node, setMuted } = await tapByWorklet(context, deliver).catch(() => tapByScript(context, deliver))
    source.connect(node)
    const close = () => {
      // Set before the nodes are disconnected, so frames already on their way from the worklet are
      // discarded.
      isClosed = true
      for (const part of [source, node]) readSafely(() => part.disconnect())
      return context.close().catch(ignore)
    }
    return { setMuted, close }
  } catch (error) {
    // No tap is returned to close the context later, so it is closed here.
    context.close().catch(ignore)
    throw error
  }
}
