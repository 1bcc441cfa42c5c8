import type { TouchUpOptions } from '../../effects'

/** What the picture is made into. A video background sends its pictures as a stream. */
export type PictureLook =
  | { kind: 'background'; color: string }
  | { kind: 'background'; image: ImageBitmap }
  | { kind: 'background'; frames: ReadableStream<VideoFrame> }
  | { kind: 'touch-up'; options: TouchUpOptions }

export type PictureOrder =
  | { do: 'look'; look: PictureLook }
  | { do: 'draw'; from: ReadableStream<VideoFrame>; to: WritableStream<VideoFrame>; isStalled: boolean }
  /** Nobody wants pictures until the next order to draw. */
  | { do: 'rest' }

/** The worker's only message: it cannot keep up. */
export type PictureNews = 'overload'
