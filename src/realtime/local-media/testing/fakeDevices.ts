/*
 * Stands in for cameras, microphones, local tracks and the media client, so that device handling
 * can be tested without hardware. Captures opened through the plugged-in devices are recorded in
 * one list, and unplugging or muting acts on those same objects and fires their events. A fake
 * track wraps a capture and drives its enabled flag, and the fake client keeps the list of
 * published tracks.
 */
import { vi } from 'vitest'
import { Listeners } from '@/realtime/media/Listeners'
import type { ConnectionState, MediaClient, MediaClientEvents } from '@/realtime/media/MediaClient'
import type { MicrophoneOptions } from '@/realtime/media/MediaEngine'
import { MediaError } from '@/realtime/media/mediaErrors'
import type { LocalAudioTrack, LocalTrack, LocalVideoTrack, MediaType } from '@/realtime/media/tracks'

/** A call that is never answered. */
export const hang = () => new Promise<never>(() => undefined)

/** A device's stream, as the browser hands it over. */
export class FakeCapture extends EventTarget {
  readyState = 'live'
  enabled = true
  muted = false
  readonly label: string
  readonly settings: MediaTrackSettings
  applyConstraints = vi.fn(async (_constraints: MediaTrackConstraints) => {})

  constructor(deviceId: string, settings: MediaTrackSettings = { width: 1280, height: 720, frameRate: 30 }) {
    super()
    this.label = deviceId
    // Settings given by the caller are spread last, so a deviceId among them wins over the first
    // argument.
    this.settings = { deviceId, ...settings }
  }

  getSettings = () => this.settings
  /**
   * Ends the capture without an ended event, as a browser does when the page itself stops a track.
   * Unplugging dispatches that event separately.
   */
  stop = () => void (this.readyState = 'ended')
}

/** A local track that, like the real ones, switches its capture on when it is unmuted. */
export function createFakeTrack(
  trackMediaType: MediaType,
  capture = new FakeCapture('any'),
  options: MicrophoneOptions = {},
) {
  const track = {
    trackMediaType,
    capture,
    options,
    _muted: false,
    _isClosed: false,
    // A getter, so that reads follow later setMuted calls instead of keeping the first value.
    get muted() {
      return track._muted
    },
    getMediaStreamTrack: () => capture,
    setMuted: vi.fn(async (muted: boolean) => {
      track._muted = muted
      capture.enabled = !muted
    }),
    // Closing ends the capture, whereas stop on this track is a bare mock and leaves the device in
    // use.
    close() {
      track._isClosed = true
      capture.stop()
    },
    pipe: <Stage>(stage: Stage) => stage,
    unpipe: vi.fn(),
    stop: vi.fn(),
    on: vi.fn(),
    off: vi.fn(),
    setVolume: vi.fn(),
    setOptimizationMode: vi.fn(async () => {}),
    setEncoderConfiguration: vi.fn(async () => {}),
  }
  return track as typeof track & LocalAudioTrack & LocalVideoTrack
}

export type FakeTrack = ReturnType<typeof createFakeTrack>

/** A connected client that takes one track of each kind. */
export function createFakeClient() {
  const events = new Listeners<MediaClientEvents>()
  const client = {
    connectionState: 'CONNECTED' as ConnectionState,
    localTracks: [] as LocalTrack[],
    publish: vi.fn(async (track: LocalTrack) => {
      // The match is by media type, so a second microphone is refused with this same code, and so
      // is publishing one track twice. Unpublish the old track first.
      if (client.localTracks.some((other) => other.trackMediaType === track.trackMediaType)) {
        throw new MediaError('MULTIPLE_VIDEO_TRACKS', 'Another track is published.')
      }
      // A new array is assigned, so a list that a test read earlier does not change.
      client.localTracks = [...client.localTracks, track]
    }),
    unpublish: vi.fn(async (track: LocalTrack) => {
      client.localTracks = client.localTracks.filter((other) => other !== track)
    }),
    on: events.on.bind(events),
    off: events.off.bind(events),
    // The state is set before the listeners are told, so a listener that reads connectionState
    // sees the new value.
    moveTo(state: ConnectionState) {
      const before = client.connectionState
      client.connectionState = state
      events.tell('connection-state-change', state, before)
    },
  }
  return client as typeof client & MediaClient
}

/** Gives the page two microphones and two cameras that can be unplugged, refused or kept waiting. */
export function plugInDevices() {
  // Insertion order decides the default device: without a wanted id, mic-1 is opened before mic-2.
  // A device that was unplugged and plugged in again moves to the end.
  const plugged = new Set(['mic-1', 'mic-2', 'cam-1', 'cam-2'])
  const mutedBySystem = new Set<string>()
  const captures: FakeCapture[] = []
  /** Runs before each capture: make it reject or wait. */
  const beforeOpen = vi.fn(async (_kind: 'mic' | 'cam'): Promise<unknown> => undefined)

  async function open(kind: 'mic' | 'cam', wantedId?: string) {
    // The lookup comes after this wait, so a device unplugged in the meantime is not found.
    await beforeOpen(kind)
    const id = [...plugged].find((candidate) =>
      wantedId ? candidate === wantedId : candidate.startsWith(kind),
    )
    if (!id) throw new DOMException('Requested device not found', 'NotFoundError')
    const capture = new FakeCapture(id)
    // A device muted earlier hands out a capture that starts muted, without a mute event.
    capture.muted = mutedBySystem.has(id)
    captures.push(capture)
    return capture
  }

  const mediaDevices = Object.assign(new EventTarget(), {
    enumerateDevices: async () =>
      [...plugged].map((id) => ({
        deviceId: id,
        label: id,
        kind: id.startsWith('mic') ? 'audioinput' : 'videoinput',
      })),
    // Serves camera requests only and reads video as an object. Tests get microphone captures from
    // open.
    async getUserMedia({ video }: { video: { deviceId?: { exact: string } } }) {
      const capture = await open('cam', video.deviceId?.exact)
      return { getVideoTracks: () => [capture] }
    },
  })
  const permissions = { query: async () => Object.assign(new EventTarget(), { state: 'granted' }) }
  // Replaces the whole global navigator, so only these members exist until the stub is removed.
  vi.stubGlobal('navigator', { userAgent: 'Chrome/150', mediaDevices, permissions })

  return {
    open,
    beforeOpen,
    /** The devices whose light is on. */
    inUse: () => captures.filter(({ readyState }) => readyState === 'live').map(({ label }) => label),
    plug(id: string) {
      plugged.add(id)
      mediaDevices.dispatchEvent(new Event('devicechange'))
    },
    /** As a mute key or a call does: it also holds for whoever opens the device later. */
    muteBySystem(id: string, muted: boolean) {
      // The set is for later openings, the loop for captures that already exist, stopped ones
      // included.
      mutedBySystem[muted ? 'add' : 'delete'](id)
      for (const capture of captures.filter(({ label }) => label === id)) {
        capture.muted = muted
        capture.dispatchEvent(new Event(muted ? 'mute' : 'unmute'))
      }
    },
    /** Some browsers only change the list, and leave the capture "live". */
    unplug(id: string, { endsCapture = true } = {}) {
      // Removed before the events fire, so a listener that reacts by opening a device no longer
      // finds this one.
      plugged.delete(id)
      for (const capture of captures.filter(
        ({ label, readyState }) => endsCapture && label === id && readyState === 'live',
      )) {
        capture.stop()
        capture.dispatchEvent(new Event('ended'))
      }
      // The list change is announced after the ended events, and also when endsCapture is false
      // and the capture stays live.
      mediaDevices.dispatchEvent(new Event('devicechange'))
    },
  }
}
