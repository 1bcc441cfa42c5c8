import { useEffect, useEffectEvent, useState } from 'react'
import { readStorageItem } from '@/lib/platform/storage'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

const LOUDNESS_COMPRESSOR = Object.freeze({
  threshold: -18,
  knee: 6,
  ratio: 3,
  attack: 0.005,
  release: 0.25,
})
const LOUDNESS_MAKEUP_GAIN = 0.79

const RANGE_PROBE_TIMEOUT_MS = 4_000

type AudioWindow = typeof window & {
  webkitAudioContext?: typeof AudioContext
  /** The running chain of audio nodes, to look at in the console when the sound is bad. */
  __halvoLoudness?: { context: AudioContext; compressor: AudioNode; gain: AudioNode; source: AudioNode }
}

const page = () => window as AudioWindow

/** Whether to even out the loudness. The address decides, else the browser, else the build. */
function isPlaybackLoudnessEnabled(): boolean {
  const asked = new URLSearchParams(window.location.search).get('loudness') ?? ''
  if (['1', 'true', '0', 'false'].includes(asked)) return asked === '1' || asked === 'true'
  return (
    readStorageItem('localStorage', 'halvoPlaybackLoudness') === '1' ||
    BUILD_ENV.PLAYBACK_LOUDNESS?.toLowerCase() === 'true'
  )
}

function wire(context: AudioContext, video: HTMLVideoElement) {
  const source = context.createMediaElementSource(video)
  const compressor = context.createDynamicsCompressor()
  const gain = context.createGain()
  for (const [name, value] of Object.entries(LOUDNESS_COMPRESSOR))
    compressor[name as keyof typeof LOUDNESS_COMPRESSOR].value = value
  gain.gain.value = LOUDNESS_MAKEUP_GAIN
  source.connect(compressor).connect(gain).connect(context.destination)
  return { context, compressor, gain, source }
}

/** Keeps a chain of audio nodes running. Call the answer to end it. */
function watchChain(chain: ReturnType<typeof wire>, video: HTMLVideoElement, onUnavailable?: () => void) {
  const { context, ...nodes } = chain
  const watching = new AbortController()
  const hasStopped = () => ['interrupted', 'closed'].includes(context.state)
  function report() {
    if (watching.signal.aborted) return
    watching.abort()
    onUnavailable?.()
  }
  function resume() {
    if (hasStopped()) report()
    else if (context.state === 'suspended')
      context.resume().then(() => context.state === 'running' || report(), report)
  }
  video.addEventListener('play', resume, watching)
  context.addEventListener('statechange', () => hasStopped() && report(), watching)
  page().__halvoLoudness = chain
  function dispose() {
    watching.abort()
    if (page().__halvoLoudness === chain) delete page().__halvoLoudness
    for (const node of Object.values(nodes)) node.disconnect()
    context.close().catch(() => {})
  }
  return Object.assign(dispose, { resume })
}

/** Sends a video's sound through a compressor; null if that fails. Call the answer to end it. */
function attachLoudnessChain(
  video: HTMLVideoElement,
  {
    AudioContextCtor = page().AudioContext ?? page().webkitAudioContext,
    onPlaybackUnavailable,
  }: { AudioContextCtor?: typeof AudioContext; onPlaybackUnavailable?: () => void } = {},
) {
  let context: AudioContext | undefined
  try {
    context = new AudioContextCtor()
    return watchChain(wire(context, video), video, onPlaybackUnavailable)
  } catch {
    context?.close().catch(() => {})
    return null
  }
}

/** Whether this page may read the bytes of a media file. Never rejects. */
async function probeMediaRange(url: string, { timeoutMs = RANGE_PROBE_TIMEOUT_MS } = {}): Promise<boolean> {
  if (!url) return false
  try {
    const answer = await fetch(url, {
      headers: { Range: 'bytes=0-0' },
      mode: 'cors',
      signal: AbortSignal.timeout(timeoutMs),
    })
    answer.body?.cancel().catch(() => {})
    return answer.ok
  } catch {
    return false
  }
}

/**
 * Evens out a video's sound where that is switched on. A file that the page may not read would play
 * without sound, so it is probed first. An element can't get its own sound back: use the result as
 * its `key`, so that another mode gets a new element.
 */
export function useLoudness(
  src: string,
  video: HTMLVideoElement | null,
  onGiveUp: () => void,
): 'probing' | 'on' | 'off' {
  const [mode, setMode] = useState<'probing' | 'on' | 'off'>(() =>
    isPlaybackLoudnessEnabled() ? 'probing' : 'off',
  )
  const giveUp = useEffectEvent(() => {
    onGiveUp()
    setMode('off')
  })
  useEffect(() => {
    if (mode === 'probing') void probeMediaRange(src).then((isReadable) => setMode(isReadable ? 'on' : 'off'))
  }, [mode, src])
  useEffect(() => {
    if (mode !== 'on' || !video) return undefined
    const dispose = attachLoudnessChain(video, { onPlaybackUnavailable: () => giveUp() })
    if (!dispose) queueMicrotask(() => giveUp())
    return dispose ?? undefined
  }, [mode, video])
  return mode
}
