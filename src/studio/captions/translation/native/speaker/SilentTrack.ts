/*
 * Keeps a silent audio track going beside the microphone until a signal aborts, and reports
 * through `onLive` whether it is live. Each step reads the local audio state afresh and takes one
 * of two ways: with a native voice it asks the phone's engine for silence, otherwise it publishes
 * a track made from a Web Audio graph. A step runs at once and is then repeated every second, so a
 * failure or a changed state is dealt with by a later step. Steps share one promise and don't
 * overlap, and the teardown waits for the last of them.
 */
import { recordOf } from '@protocol/fields'
import { logger } from '@/lib/logging/logger'
import { callNativeVoice } from '@/lib/platform/nativeVoice'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import { bypassesWebAudio } from '@/realtime/media/trackInternals'
import { repeat, type TranslationInputs } from '../../TranslationClient'

const STEP_MS = 1_000

interface Options extends Pick<TranslationInputs, 'getLocalAudioState'> {
  client: MediaClient
  engine: Pick<MediaEngine, 'createCustomAudioTrack'>
  onLive: (isLive: boolean) => void
}

const ignore = () => {}
const reasonOf = (error: unknown) => recordOf(error).code ?? recordOf(error).message

/** Null on a page without an audio context. */
function createSilentAudioTrack(engine: Options['engine']) {
  if (typeof AudioContext === 'undefined') return null
  const context = new AudioContext()
  const source = new ConstantSourceNode(context, { offset: 0 })
  const end = context.createMediaStreamDestination()
  source.connect(end)
  source.start()
  // The context may start suspended when no gesture came before. The resume isn't awaited, so the
  // track is made either way.
  context.resume().catch(ignore)
  const track = engine.createCustomAudioTrack({ mediaStreamTrack: end.stream.getAudioTracks()[0]! })
  const close = () => {
    readSafely(() => track.close())
    readSafely(() => source.stop())
    context.close().catch(ignore)
  }
  return { track, close }
}

/**
 * Publishes a silent track beside the microphone. Without it, a mute would end the translation
 * service's stream.
 */
export class SilentTrack {
  readonly #options: Options
  #holder: ReturnType<typeof createSilentAudioTrack> = null
  /** The state of the phone's voice engine, which sends silence by itself. */
  #bed: 'none' | 'asked' | 'live' = 'none'
  #hasLoggedBedFailure = false
  #step: Promise<void> | null = null

  constructor(options: Options) {
    this.#options = options
  }

  keep(signal: AbortSignal): void {
    const { onLive, getLocalAudioState } = this.#options
    const takeStep = async () => {
      const { nativeVoice, nativeVoiceOnStage } = getLocalAudioState()
      const isLive = await (nativeVoice ? this.#keepBed(nativeVoiceOnStage) : this.#keepTrack())
      // The `await` above yields even for a finished promise, so `keep` has stored the step before
      // it is cleared here.
      this.#step = null
      if (!signal.aborted) onLive(isLive)
    }
    const step = () => void (this.#step ??= takeStep())
    step()
    repeat(STEP_MS, step, signal)
    signal.addEventListener('abort', () => {
      onLive(false)
      void this.#end()
    })
  }

  async #end() {
    // A step in progress may still publish a track or ask for the bed. Cleaning up before it has
    // settled would leave that behind.
    await this.#step
    this.#dropBed()
    await this.#dropTrack()
  }

  get #isPublished(): boolean {
    return this.#holder !== null && this.#options.client.localTracks.includes(this.#holder.track)
  }

  async #keepBed(isOnStage: boolean): Promise<boolean> {
    // Leaving the stage with a live bed makes a call with `on: false`. Once the answer no longer
    // says live, `#bed` is 'asked' and later steps stop here without a call.
    if (!isOnStage && this.#bed !== 'live') return false
    try {
      const answer = await callNativeVoice<{ live?: boolean } | null>('setSilentBed', { on: isOnStage })
      this.#bed = answer?.live === true ? 'live' : 'asked'
    } catch (error) {
      this.#bed = 'asked'
      if (reasonOf(error) === 'UNIMPLEMENTED' || this.#hasLoggedBedFailure) return false
      this.#hasLoggedBedFailure = true
      logger.warn('[translation] native silent track failed', reasonOf(error))
    }
    return this.#bed === 'live'
  }

  #dropBed() {
    if (this.#bed !== 'none') callNativeVoice('setSilentBed', { on: false }).catch(ignore)
    this.#bed = 'none'
  }

  async #keepTrack(): Promise<boolean> {
    this.#dropBed()
    const { client, engine, getLocalAudioState } = this.#options
    const { localAudioPublished, localAudioTrack: microphone } = getLocalAudioState()
    // Some microphones bypass the browser's audio graph, and so can't be mixed with the silent
    // track.
    const canMix = localAudioPublished && !(microphone && bypassesWebAudio(microphone))
    const isWanted = client.connectionState === 'CONNECTED' && canMix
    // Published and wanted, or neither: nothing to do. A track that the client no longer lists
    // counts as unpublished, so it is closed below and a new one is made.
    if (isWanted === this.#isPublished) return isWanted
    await this.#dropTrack()
    if (!isWanted) return false
    try {
      this.#holder = createSilentAudioTrack(engine)
      if (this.#holder) await client.publish(this.#holder.track)
    } catch (error) {
      logger.warn('[translation] silent track publish failed', reasonOf(error))
      await this.#dropTrack()
    }
    return this.#isPublished
  }

  async #dropTrack() {
    const holder = this.#holder
    // Unpublishing needs a track that the client still lists, but closing doesn't: after a failed
    // publish the audio context must be closed too.
    if (holder && this.#isPublished) await this.#options.client.unpublish(holder.track).catch(ignore)
    holder?.close()
    this.#holder = null
  }
}
