import { toAudioProfile } from '@/lib/settings/features'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import type { LocalAudioTrack, LocalTrack, LocalVideoTrack } from '@/realtime/media/tracks'
import { closeTrackQuietly } from '../../surfaces/trackTools'

export type ShareCapture = MediaStream | MediaStreamTrack | null | undefined

export interface ShareOptions {
  audioOnly?: boolean
  audioQuality?: string
}

/** Every track of what a caller hands in. */
function captureTracksOf(capture: ShareCapture): MediaStreamTrack[] {
  if (!capture) return []
  return 'getTracks' in capture ? capture.getTracks() : [capture]
}

/** What one share captures and what it sends. A share of sound alone captures a picture, too, and never sends it. */
export class ShareTracks {
  picture: LocalVideoTrack | null = null
  sound: LocalAudioTrack | null = null
  #captured: MediaStreamTrack[]

  constructor(capture: ShareCapture) {
    this.#captured = captureTracksOf(capture)
  }

  /** The track without which the share does not count. */
  get required(): LocalTrack | null {
    return this.picture ?? this.sound
  }

  get sent(): LocalTrack[] {
    return [this.picture, this.sound].filter((track) => track !== null)
  }

  /** Whether the required track is still being captured. */
  get isLive(): boolean {
    return this.required !== null && this.captured(this.required.trackMediaType)?.readyState === 'live'
  }

  captured(kind: 'audio' | 'video'): MediaStreamTrack | undefined {
    return this.#captured.find((track) => track.kind === kind)
  }

  /** Wraps the capture for the media network. Without a capture the network asks the person for one. */
  async open(media: MediaEngine, { audioOnly, audioQuality }: ShareOptions): Promise<void> {
    const [picture, sound] = [this.captured('video'), this.captured('audio')]
    if (sound?.readyState === 'live') {
      this.sound = media.createCustomAudioTrack({
        mediaStreamTrack: sound,
        encoderConfig: toAudioProfile(audioQuality),
      })
    }
    if (audioOnly) {
      if (!this.sound) throw new Error('The selected source is not sharing any audio.')
    } else if (picture) {
      this.picture = media.createCustomVideoTrack({ mediaStreamTrack: picture })
    } else {
      const made = await media.createScreenVideoTrack({ encoderConfig: '1080p_1' }, 'auto')
      this.picture = Array.isArray(made) ? made[0] : made
      this.sound = Array.isArray(made) ? made[1] : this.sound
      this.#captured = this.sent.map((track) => track.getMediaStreamTrack())
    }
  }

  /** Nothing more leaves the page, however long the network takes to let go. */
  silence(): void {
    for (const track of this.#captured) track.enabled = false
  }

  close(): void {
    this.sent.forEach(closeTrackQuietly)
    for (const track of this.#captured) track.stop()
  }
}
