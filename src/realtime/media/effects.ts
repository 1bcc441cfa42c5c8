/*
 * The three effects. An extension is made once for a page and registered with the media engine; a processor belongs
 * to one microphone or camera and is piped between its capture and its `processorDestination`.
 */

/** One link in the chain of a microphone or camera. */
interface EffectStage<Stage> {
  pipe(next: Stage): Stage
  unpipe(): void
}

export type AudioProcessor = EffectStage<AudioProcessor>
export type VideoProcessor = EffectStage<VideoProcessor>

interface Switchable {
  readonly enabled: boolean
  enable(): Promise<void> | void
  disable(): Promise<void> | void
}

export interface NoiseSuppressionEvents {
  /** Takes longer than the sound lasts; with the time it took, in milliseconds. */
  overload: [elapsedMs: number]
  pipeerror: [error: Error]
  loaderror: [error: Error]
}

/** Serves one microphone, and never a second one. */
export interface NoiseSuppressionProcessor extends AudioProcessor, Switchable {
  setMode(mode: 'NSNG' | 'STATIONARY_NS'): Promise<void>
  setLevel(level: 'SOFT' | 'AGGRESSIVE'): Promise<void>
  setLatency(latency: 'LOW' | 'FULL'): Promise<void>
  destroy(): Promise<void> | void
  on<Name extends keyof NoiseSuppressionEvents>(
    event: Name,
    listener: (...details: NoiseSuppressionEvents[Name]) => void,
  ): void
}

export type BackgroundOptions =
  | { type: 'color'; color: string }
  | { type: 'img'; source: HTMLImageElement; fit?: 'cover' }
  | { type: 'video'; source: HTMLVideoElement; fit?: 'cover' }

export interface BackgroundProcessor extends VideoProcessor, Switchable {
  init(): Promise<void>
  setOptions(options: BackgroundOptions): void
  /** The picture with the background, once there is one. */
  getProcessedTrack(): Promise<MediaStreamTrack | undefined> | MediaStreamTrack | undefined
  release(): Promise<void> | void
}

export interface TouchUpOptions {
  lighteningContrastLevel?: 0 | 1 | 2
  /** From 0 to 1, like the others. */
  lighteningLevel?: number
  smoothnessLevel?: number
  rednessLevel?: number
  sharpnessLevel?: number
}

export interface TouchUpProcessor extends VideoProcessor, Switchable {
  setOptions(options: TouchUpOptions): void
  onoverload?: (() => void) | null | undefined
  release(): Promise<void> | void
}

export interface EffectExtension<Processor> {
  createProcessor(): Processor
}

export interface CheckedExtension<Processor> extends EffectExtension<Processor> {
  /** Whether this browser can run it. */
  checkCompatibility(): boolean
}
