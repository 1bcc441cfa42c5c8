import { type PointerEvent, type ReactNode, useEffect, useRef } from 'react'
import type { Fit } from '@/realtime/local-media/surfaces/fitRules'
import type { MediaTrack, PlayOptions } from '@/realtime/media/tracks'

/** A video layer that the phone app draws by itself. */
export interface NativeVideoHandle {
  play(host: HTMLElement, options: PlayOptions): void
  stop(): void
  /** The element that it draws into now. */
  readonly playerElement?: HTMLElement | null
  readonly hasFrame?: boolean
  /** Focuses the camera on a point, given in fractions of the picture. */
  focusAt?(x: number, y: number): void
  on?(event: 'first-frame-decoded', listener: () => void): void
  off?(event: 'first-frame-decoded', listener: () => void): void
}

/** A video track of the media network. In the phone app it may be, or carry, a native layer. */
export interface PlayableVideo extends Pick<MediaTrack, 'getMediaStreamTrack' | 'stop'> {
  play(element: HTMLElement, options?: PlayOptions): void
  readonly isNativeVideo?: boolean
  readonly nativeHandle?: NativeVideoHandle
}

export const nativeVideoHandleOf = (track: PlayableVideo): NativeVideoHandle | undefined =>
  track.isNativeVideo ? track : track.nativeHandle

interface NativeVideoHostProps {
  handle: NativeVideoHandle
  fit?: Fit
  mirror?: boolean
  children?: ReactNode
}

/** The place of a native video layer. A tap focuses the camera where the layer can do that. */
export function NativeVideoHost({ handle, fit = 'cover', mirror = false, children }: NativeVideoHostProps) {
  const hostRef = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const host = hostRef.current
    if (!host) return undefined
    handle.play(host, { fit, mirror })
    return () => {
      if (handle.playerElement === host) handle.stop()
    }
  }, [handle, fit, mirror])

  const focus = ({ currentTarget, clientX, clientY }: PointerEvent) => {
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    handle.focusAt?.((clientX - left) / width, (clientY - top) / height)
  }
  return (
    <div ref={hostRef} className="absolute inset-0" onPointerUp={focus}>
      {children}
    </div>
  )
}
