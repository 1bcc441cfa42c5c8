/*
 * Runs the real session engine in a test, on fake devices, a fake media library and a fake clock.
 * The returned object works in two directions: some methods change options, people or the network
 * and then let time pass, others read the session, the fake client or the log of calls. The
 * network is shared by the clients that the engine creates, so people and faults carry over to a
 * new client after a reconnect. When the test finishes, the engine is stopped and the real clock
 * returns.
 */
import { onTestFinished, vi } from 'vitest'
import type { MediaUid } from '@protocol/mediaUids'
import { loadMediaEngine } from '@/realtime/media/loadMediaEngine'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import type { MediaType } from '@/realtime/media/tracks'
// A session loads this module later; tests need it at once.
import '../care'
import { createSessionEngine } from '../createSessionEngine'
import type { RealtimeSessionOptions } from '../session/RealtimeSessionOptions'
import { createFakeNetwork, FakeClient } from './FakeClient'
import { createFakeLocalTrack, FakeCapture } from './fakeTracks'

// Vitest lifts this call above the imports, so the engine receives the mock too. `fakeBrowser`
// gives it its result before the engine is created.
vi.mock('@/realtime/media/loadMediaEngine', () => ({ loadMediaEngine: vi.fn<typeof loadMediaEngine>() }))

export const OWN_UID = 1_000_001
const A_MOMENT_MS = 500

function fakeBrowser(network: ReturnType<typeof createFakeNetwork>) {
  const clients: FakeClient[] = []
  const captures: FakeCapture[] = []
  // `push` returns the new length, so one less is the index of the new capture. Listing it here is
  // what lets `openDevices` count it.
  const open = (kind: MediaType) => captures[captures.push(new FakeCapture(kind)) - 1] as FakeCapture
  // Ignores the constraints and yields one video capture; the microphone comes from
  // `createMicrophoneAudioTrack`.
  const getUserMedia = async () => {
    const tracks = [open('video')]
    return { getTracks: () => tracks, getVideoTracks: () => tracks, getAudioTracks: () => [] }
  }
  const mediaDevices = Object.assign(new EventTarget(), { getUserMedia, enumerateDevices: async () => [] })
  vi.stubGlobal('navigator', { userAgent: 'Test', onLine: true, mediaDevices })
  vi.stubGlobal('RTCPeerConnection', class {})
  const media = {
    createClient: () => clients[clients.push(new FakeClient(network)) - 1],
    createMicrophoneAudioTrack: async () => createFakeLocalTrack(open('audio')),
    // Wraps the capture it is given and opens no further device, so the count of open devices
    // stays the same.
    createCustomVideoTrack: ({ mediaStreamTrack }: { mediaStreamTrack: FakeCapture }) =>
      createFakeLocalTrack(mediaStreamTrack),
    createCustomAudioTrack: ({ mediaStreamTrack }: { mediaStreamTrack: FakeCapture }) =>
      createFakeLocalTrack(mediaStreamTrack),
    loadNoiseSuppression: () => Promise.reject(new Error('No effects here.')),
    checkSystemRequirements: () => true,
    on: () => {},
    off: () => {},
  }
  vi.mocked(loadMediaEngine).mockResolvedValue(media as unknown as MediaEngine)
  return { clients, captures }
}

/** A whole engine over a made-up network, with a clock that only `waits` moves. Import it before the engine. */
export function startTestSession(first: Partial<RealtimeSessionOptions> = {}) {
  // Comes before the engine exists, so that its timers and time stamps use the fake clock.
  vi.useFakeTimers()
  const network = createFakeNetwork()
  const { clients, captures } = fakeBrowser(network)
  let options: RealtimeSessionOptions = {
    enabled: true,
    appId: 'app',
    channelName: 'room',
    token: 'first',
    uid: OWN_UID,
    ...first,
  }
  const engine = createSessionEngine(options)
  const stop = engine.start()
  onTestFinished(() => {
    // Stops the engine while the fake clock is still in place, as its timers belong to that clock.
    stop()
    vi.useRealTimers()
  })
  // The newest client, since a reconnect may create another. It is undefined until the engine has
  // created the first.
  const client = () => clients.at(-1) as FakeClient
  const tiles = () => engine.session.get().participants
  const others = () => tiles().filter((tile) => !tile.isLocal)
  const waits = async (ms = A_MOMENT_MS) => {
    // The async variant also lets promises settle between timers, so even `waits(0)` gives pending
    // work a turn.
    await vi.advanceTimersByTimeAsync(ms)
  }

  return {
    network,
    clients,
    client,
    stop,
    waits,
    session: engine.session.get,
    tile: (uid: MediaUid) => tiles().find(({ rawUid }) => rawUid === String(uid)),
    sees: () => others().flatMap((tile) => (tile.videoTrack ? [Number(tile.rawUid)] : [])),
    hears: () => others().flatMap((tile) => (tile.audioTrack ? [Number(tile.rawUid)] : [])),
    /** What the others get of this page. */
    sends: () =>
      client()
        .localTracks.filter((track) => track.getMediaStreamTrack().enabled)
        .map((track) => track.trackMediaType)
        .toSorted(),
    openDevices: () => captures.filter(({ readyState }) => readyState === 'live').length,
    // Compares the whole first word, so `subscribe` does not match `unsubscribe 7 audio`.
    calls: (name: string) => network.calls.filter((call) => call.split(' ')[0] === name),

    async isTold(changes: Partial<RealtimeSessionOptions>) {
      // Changes add up: a later call keeps what earlier ones have set.
      options = { ...options, ...changes }
      engine.setOptions(options)
      await waits()
    },
    /** People come, or change what they send. */
    async meets(uids: MediaUid[], { audio = true, video = true } = {}) {
      for (const uid of uids) {
        network.people.set(uid, { audio, video })
        // Without a connected client the people just wait in the network, and the next successful
        // join meets them.
        if (clients.length > 0 && client().connectionState === 'CONNECTED')
          client().meet(uid, { audio, video })
      }
      await waits()
    },
    async loses(uid: MediaUid) {
      // Leaves the network as well, or the next join would bring the person back.
      network.people.delete(uid)
      client().lose(uid)
      await waits()
    },
    /** The connection ends, and no join gets through until `regainsNetwork`. */
    async losesNetwork() {
      // The fault is in place before the connection ends, so that an immediate rejoin fails too.
      network.faults.join = new Error('No network.')
      client().moveTo('DISCONNECTED', 'NETWORK_ERROR')
      await waits(0)
    },
    async regainsNetwork() {
      // Cleared before the `online` event, so that a join started by it can succeed.
      network.faults.join = undefined
      window.dispatchEvent(new Event('online'))
      await waits()
    },
  }
}
