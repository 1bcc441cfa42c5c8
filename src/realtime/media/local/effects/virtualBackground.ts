/*
 * Turns the chosen background, a colour, an image or a playing video, into a look for the shared
 * picture effect. Colours and videos take effect at once, while an image has to be decoded first.
 * A counter keeps a late image from replacing a newer choice.
 */
import { logger } from '@/lib/logging/logger'
import type { BackgroundOptions, BackgroundProcessor, CheckedExtension } from '../../effects'
import { findFault } from '../pageFaults'
import { canDrawFrames, readFrames } from './frameStreams'
import { PictureEffect } from './PictureEffect'

class VirtualBackground extends PictureEffect implements BackgroundProcessor {
  #choice = 0

  constructor() {
    super('background')
  }

  /** Nothing to load: the picture is cut out by shape. */
  async init(): Promise<void> {}

  setOptions(options: BackgroundOptions) {
    // Counted for every kind, so that a colour chosen while an image loads outdates that image
    // too.
    this.#choice += 1
    if (options.type === 'color') this.setLook({ kind: 'background', color: options.color })
    else if (options.type === 'img')
      // The previous background stays until the picture is ready.
      this.#useImage(options.source, this.#choice).catch((error: unknown) =>
        logger.warn('[Media] A background picture cannot be used:', error),
      )
    else this.#useVideo(options.source)
  }

  /**
   * Returns a track also while the effect is off, because callers check whether the chain is alive.
   */
  getProcessedTrack(): MediaStreamTrack | undefined {
    return this.output ?? this.source ?? undefined
  }

  async #useImage(source: HTMLImageElement, choice: number) {
    const image = await createImageBitmap(source)
    // If image A is choice 1 and B becomes choice 2 while A is decoded, A finds 1 against 2 and is
    // closed, which frees its memory.
    if (choice === this.#choice) this.setLook({ kind: 'background', image }, [image])
    else image.close()
  }

  #useVideo(source: HTMLVideoElement) {
    const { captureStream } = source as HTMLVideoElement & { captureStream?: () => MediaStream }
    const [track] = captureStream?.call(source).getVideoTracks() ?? []
    // Without `captureStream` or a picture track the former background stays.
    if (!track) return
    const frames = readFrames(track)
    this.setLook({ kind: 'background', frames }, [frames] as unknown as Transferable[])
  }
}

export async function loadVirtualBackground(): Promise<CheckedExtension<BackgroundProcessor>> {
  const fault = await findFault({ on: 'effect', effect: 'background', moment: 'load' })
  return {
    // Needs both the absence of a fault and a browser that can take pictures out of a track and
    // put them back.
    checkCompatibility: () => !fault && canDrawFrames(),
    createProcessor: () => new VirtualBackground(),
  }
}
