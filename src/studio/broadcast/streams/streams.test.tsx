/*
 * Drives the studio's streaming code through a host's page whose server is faked, from the choice
 * of destinations to the end of a webinar. openStudio builds that page with recorded requests,
 * toasts and room announcements, and typed and saved make the two kinds of start request. A test
 * usually stores a plan, starts or stops streams, and then compares the listed streams with what
 * was sent and announced. The plan lives in sessionStorage, so it must be stored before the code
 * that reads it runs, and a second openStudio within one test acts as a reload of the same tab.
 */
import { EventEmitter } from 'node:events'
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { RoomNotices } from '@protocol/room/events'
import type { RoomParticipant } from '@protocol/room/records'
import { logger } from '@/lib/logging/logger'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal, type SentRequest } from '@/lib/testing/fakeApi'
import type { ParticipantTile } from '@/realtime/engine/session/ParticipantTile'
import type { RoomSocket } from '@/realtime/room/client/RoomCore'
import { EMPTY_SNAPSHOT, type RoomSnapshot } from '@/realtime/room/client/state/RoomState'
import { readStudioRoom } from '../../gate/lookups/lookUpRoom'
import { webinarViewersOf } from '../../panels/people/webinarViewers'
import { heldEventOf } from '../../session/heldEvent'
import { goLive, startStudioWebinar } from '../../session/webinar/startWebinar'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import { streamsOf } from './LiveStreams'
import { matchRunningConverters, reconcileConverterStates } from './matchConverters'
import { persistPrelaunchStreams, readPrelaunchStreams } from './prelaunchStreams'
import StreamsPanel from './screens/StreamsPanel'
import { connectingEntry, isOwnStream, type StreamStartRequest } from './streamDestination'
import { compositionOf } from './streamRequests'
import StreamsService, { followEndByOthers, followWebinarEnd, streamLayoutRefresh } from './StreamsService'

/**
 * The part of a start request that the fake server reads. A request may carry typed platforms, ids
 * of saved destinations or both, and an absent list counts as empty.
 */
interface StartBody {
  platforms?: { name: string; requestIdentity: string }[]
  destinationIds?: string[]
}

/**
 * A destination whose URL and key the host has typed in. The key is a conspicuous word, so that a
 * test can search the storage for it and prove that it was not written there.
 */
const typed = (platform: string): StreamStartRequest => ({
  platform,
  name: platform,
  streamUrl: 'rtmp://a/b',
  streamKey: 'hush',
})
/**
 * A destination that is known by its id and carries no key of its own. The name equals the id, so
 * saved('a') is listed as "a active". All of them are on youtube, which shows that several saved
 * ones on one platform can run side by side.
 */
const saved = (destinationId: string) => ({
  ...typed('youtube'),
  name: destinationId,
  destinationId,
  streamKey: '',
})

// Plans are stored per room and all tests use the room demo, so a plan left in sessionStorage
// would go live in the next test. Real timers are restored here rather than in the test that fakes
// them, so that they return even if it fails halfway.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  sessionStorage.clear()
})

/** A host's page, and a server on which every destination runs that is not named in `broken`. */
function openStudio(routes: Record<string, () => object> = {}, webinarId = '') {
  vi.spyOn(logger, 'error').mockImplementation(() => {})
  // Looked up anew at each start request, so a test can break or mend a destination between two
  // calls.
  const broken = new Set<string>()
  // The converter id is the destination's name or id. Tests can therefore tell from a stop request
  // which stream was meant.
  const converter = (name: string) => ({
    converterId: name,
    stopCapability: name,
    state: broken.has(name) ? 'failed' : 'running',
  })
  // Answers as the streaming server does in these tests: a typed platform gets its requestIdentity
  // back and a saved one its destinationId. Those echoes are what ties a converter to the entry
  // that asked for it.
  const start = ({ body }: SentRequest) => {
    const { platforms = [], destinationIds = [] } = body as StartBody
    const ofTyped = platforms.map(({ name, requestIdentity }) => ({ ...converter(name), requestIdentity }))
    return {
      converters: [...ofTyped, ...destinationIds.map((id) => ({ ...converter(id), destinationId: id }))],
    }
  }
  // A test's own routes come last and so replace a default of the same name. Whatever no route
  // names gets an empty object, which counts as success without content.
  const sent = fakeApi({ 'POST /agora/streaming/start': start, '*': () => ({}), ...routes })
  const emitLivestreamUpdate = vi.fn<(isLive: boolean) => void>()
  const emitSessionUpdate = vi.fn(async () => ({ ok: true }))
  const { studio, room, media } = createTestStudio({
    as: 'host',
    entry: { webinarId, room: { ...readStudioRoom('demo'), standing: 'owner' } },
    room: { emitLivestreamUpdate, emitSessionUpdate },
  })
  const streams = streamsOf(studio)
  const listed = () => streams.get().streams.map(({ name, status }) => `${name} ${status}`)
  // The last live state announced to the room, or undefined as long as nothing was announced. That
  // lets a test tell "never went live" from "was ended", which gives false.
  const isRoomLive = () => emitLivestreamUpdate.mock.lastCall?.[0]
  return {
    studio,
    room,
    media,
    streams,
    sent,
    broken,
    listed,
    isRoomLive,
    emitSessionUpdate,
    toasts: collectToasts(),
  }
}

it('matches a converter by id or request, and by platform only without both', () => {
  // One entry has a destination id, one a request identity, and the last neither, so that only the
  // last may fall back on its platform.
  const destinations = [
    connectingEntry(saved('a')),
    connectingEntry(typed('youtube')),
    { ...connectingEntry(typed('twitch')), requestIdentity: null },
  ]
  // The first converter is running on youtube but names no id or request, so it belongs to neither
  // youtube entry. The second fits twitch, although state and provider are written in other letter
  // case. The third names the id but reports no state.
  const converters = [
    { converterId: '1', state: 'running', platform: 'youtube' },
    { converterId: '2', state: 'RUNNING', provider: 'Twitch' },
    { converterId: '3', destinationId: 'a' },
  ]
  expect(matchRunningConverters(destinations, converters)).toMatchObject([
    { converterId: '2', status: 'active' },
  ])
  // Reconciling keeps what matching drops: converter 3 belongs to destination a, but without a
  // state it becomes an error marked unconfirmed. The typed youtube entry has no converter and is
  // absent from the result.
  expect(reconcileConverterStates(destinations, converters)).toMatchObject([
    { converterId: '3', status: 'error', converterState: 'unconfirmed' },
    { converterId: '2' },
  ])
})

it('adds a destination beside the others, replaces one of the same platform, and never stores a typed key', async () => {
  const { streams, sent, broken, listed, toasts } = openStudio()
  await streams.startStreamDestination(typed('youtube'))
  await streams.startStreamDestination(typed('twitch'))
  // A new platform is sent alone and without replacing, so the youtube stream goes on undisturbed.
  expect(sent.at(-1)?.body).toMatchObject({ replaceExisting: false, platforms: [{ name: 'twitch' }] })
  broken.add('twitch')
  await streams.startStreamDestination(typed('youtube'))
  // A second youtube cannot simply be added, so the whole list is sent again as a replacement.
  // Twitch has to be in it too, since it would otherwise end, and it comes back as failed because
  // it was broken just before.
  expect(sent.at(-1)?.body).toMatchObject({
    replaceExisting: true,
    platforms: [{ name: 'twitch' }, { name: 'youtube' }],
  })
  expect(listed()).toEqual(['twitch error', 'youtube active'])
  expect(toasts.titles().at(-1)).toBe('Some destinations need attention')
  expect(readPrelaunchStreams('demo', '')).toEqual([])
  // Reads the raw entry, because readPrelaunchStreams might filter out a key that was nevertheless
  // written.
  expect(sessionStorage.getItem('halvo-prelaunch-streams:demo')).not.toContain('hush')
  // Twitch is still broken, so the start rejects with a code that the caller can tell apart from
  // other failures.
  await expect(streams.startStreamDestination(typed('twitch'))).rejects.toMatchObject({
    code: 'RTMP_DESTINATION_NOT_LIVE',
  })
})

/**
 * The event whose plan this tab has stored earlier. It differs from the event that the room now
 * holds, which has an id of the same length.
 */
const EARLIER_ID = 'b'.repeat(24)

it.each([
  ['by its link', 'a'.repeat(24)],
  ['by the room', ''],
  ['after another one', EARLIER_ID],
])('goes live to the destinations that were chosen for the stream, for a host who came %s', async (_, by) => {
  const destination = { provider: 'youtube', enabled: true, hasStreamKey: true }
  const destinations = [
    { ...destination, id: 'a', label: 'Channel' },
    { ...destination, id: 'b', label: 'Not for this one' },
    { ...destination, id: 'c', label: 'Switched off since', enabled: false },
  ]
  const sessionId = 'a'.repeat(24)
  // The room reports its event, and the event names the chosen ids. Of c, a and deleted, only a is
  // both known and enabled, so one destination starts and the other two cause the notice that not
  // all will. Destination b is usable but was not chosen.
  const routes = {
    'GET /webinar-viewer/demo/status': () => ({ webinarId: sessionId }),
    [`GET /entities/scheduled-meeting/${sessionId}`]: () => ({
      streaming_settings: { selected_destination_ids: ['c', 'a', 'deleted'] },
    }),
    'GET /streaming/destinations': () => ({ destinations }),
  }
  // A trap: if the earlier event's plan were used, b would go live.
  persistPrelaunchStreams('demo', EARLIER_ID, [saved('b')])
  const { studio, streams, sent, room, listed, toasts } = openStudio(routes, by)
  await streams.plan()
  expect(readPrelaunchStreams('demo', sessionId), 'the plan may change until a reload').toEqual([])
  await streams.goLive()
  expect(listed()).toEqual(['Channel active'])
  // Both plan and goLive read the plan and both find two unusable ids, but the host must hear of
  // it once.
  const told = toasts.titles().filter((title) => title.startsWith('Not all planned'))
  expect(told, 'the plan is read twice').toHaveLength(1)
  // A page that is loaded anew while the room is live plans nothing more.
  room.patch({ isLiveStreaming: true })
  const requests = sent.length
  render(
    <StudioContext value={studio}>
      <StreamsService />
    </StudioContext>,
  )
  expect(sent).toHaveLength(requests)
})

// A 404 stays silent, while a 500 is reported to the host. In both cases the stored plan of the
// earlier event must not step in, or the stream would go to the wrong channels.
it.each([
  [404, []],
  [500, ['The planned streaming destinations could not be loaded']],
])('tells whoever may read the plan that it could not be loaded (%i)', async (status, told) => {
  const sessionId = 'a'.repeat(24)
  const routes = {
    'GET /webinar-viewer/demo/status': () => ({ webinarId: sessionId }),
    [`GET /entities/scheduled-meeting/${sessionId}`]: () => refusal(status),
  }
  persistPrelaunchStreams('demo', EARLIER_ID, [saved('b')])
  const { streams, toasts } = openStudio(routes, EARLIER_ID)
  await streams.plan()
  expect(toasts.titles()).toEqual(told)
  expect(streams.get().pending, 'not to the channels of the event before').toEqual([])
})

it('takes a failed destination away, or tries it again, without a word to those that are live', async () => {
  // Destinations b and c fail and a runs. The test then removes one failed destination, retries
  // the other and at last stops the one that was live.
  persistPrelaunchStreams('demo', '', [saved('a'), saved('b'), saved('c')])
  const { streams, sent, broken, listed, toasts } = openStudio()
  broken.add('b').add('c')
  await streams.goLive()
  expect(listed()).toEqual(['a active', 'b error', 'c error'])
  const starts = sent.length
  await streams.stopStreamDestination('stream-destination-b')
  // A failed destination has nothing running on the server, so taking it away sends no request.
  expect([sent.length, listed()]).toEqual([starts, ['a active', 'c error']])
  expect(readPrelaunchStreams('demo', ''), 'the next Go Live does without it').toMatchObject([
    { destinationId: 'c' },
  ])
  broken.delete('c')
  await streams.startStreamDestination(saved('c'))
  // The retry names c alone and replaces nothing, so a does not have to reconnect.
  expect(sent.at(-1)?.body).toMatchObject({ destinationIds: ['c'], replaceExisting: false })
  expect([listed(), streams.get().needsAttention]).toEqual([['a active', 'c active'], false])
  await streams.stopStreamDestination('stream-destination-a')
  // A live saved destination is stopped by starting the remaining ones as a replacement: with a
  // and c on air, stopping a sends c only.
  expect(sent.at(-1)?.body).toMatchObject({ destinationIds: ['c'], replaceExisting: true })
  // The single toast is the one for the two failures at Go Live. Neither the removal nor the
  // successful retry adds another.
  expect(toasts.shown).toHaveLength(1)
})

it.each([
  ['listed', true],
  ['not listed, as after a reload', false],
])(
  'ends outside streams with the webinar that they carry (%s), and not with a lost connection',
  async (_, isListed) => {
    const { studio, room, streams, sent, listed, isRoomLive } = openStudio()
    // A null snapshot plays the lost connection. The room stays marked as live throughout, so the
    // only thing that changes is what is known of the webinar.
    const show = (changes: Partial<RoomSnapshot> | null) =>
      room.patch({ isLiveStreaming: true, snapshot: changes && { ...EMPTY_SNAPSHOT, ...changes } })
    show({ webinarLaunchedAt: 1, webinarEndedAt: null })
    followWebinarEnd(studio, new AbortController().signal)
    if (isListed) await streams.startStreamDestination(typed('x'))
    show(null)
    // Without a snapshot the end of the webinar is unknown, and a brief network loss must not cut
    // the broadcast.
    expect(sent.filter(({ path }) => path.endsWith('/stop'))).toEqual([])
    show({ webinarLaunchedAt: null, webinarEndedAt: 2 })
    // The stop is sent even when the page lists no stream, because after a reload an empty list
    // does not prove that nothing is running. The handler works in the background, hence the
    // polling.
    await expect.poll(() => sent.filter(({ path }) => path.endsWith('/stop'))).toHaveLength(1)
    await expect.poll(() => [listed(), isRoomLive()]).toEqual([[], false])
  },
)

it('ends also a stream that is just being started when its webinar ends', async () => {
  const { streams, sent, listed } = openStudio()
  // Deliberately not awaited, so that the webinar ends while the start request is under way. The
  // stop must be the last request, or the late answer would leave a stream running.
  const starting = streams.startStreamDestination(typed('x'))
  await streams.endWithWebinar()
  await starting
  expect([sent.at(-1)?.path, listed()]).toEqual(['/agora/streaming/stop', []])
})

it('goes live to the channels that a colleague has planned since the page was opened', async () => {
  const eventId = 'a'.repeat(24)
  // The route reads this variable at each request, so assigning it later plays the colleague's
  // change on the server.
  let selected_destination_ids = ['a']
  const destinations = ['a', 'b'].map((id) => ({
    id,
    label: id,
    provider: 'youtube',
    enabled: true,
    hasStreamKey: true,
  }))
  const { streams, listed } = openStudio(
    {
      'GET /webinar-viewer/demo/status': () => ({ webinarId: eventId }),
      [`GET /entities/scheduled-meeting/${eventId}`]: () => ({
        streaming_settings: { selected_destination_ids },
      }),
      'GET /streaming/destinations': () => ({ destinations }),
    },
    eventId,
  )
  await streams.plan()
  // The page has already read a, so only a fresh read at Go Live can lead to b.
  selected_destination_ids = ['b']
  await streams.goLive()
  expect(listed()).toEqual(['b active'])
})

it('goes live also when the host presses Go Live before the page has read the plan', async () => {
  persistPrelaunchStreams('demo', '', [saved('a')])
  const { streams, listed } = openStudio()
  // Left running on purpose. Go Live comes before the plan has been read, and isBusy must stay
  // false meanwhile so that the button accepts the press.
  void streams.plan()
  expect(streams.get().isBusy, 'a spinner would refuse the press').toBe(false)
  await streams.goLive()
  expect(listed()).toEqual(['a active'])
})

it('goes live to the picked destinations, and keeps those that failed for the next time', async () => {
  persistPrelaunchStreams('demo', '', [saved('a'), saved('b')])
  const { streams, broken, listed, isRoomLive } = openStudio()
  broken.add('a').add('b')
  await streams.goLive()
  // When every destination fails, nothing counts as live: the list is empty, both remain pending
  // for another attempt, and the room is told nothing.
  expect([listed(), streams.get().pending.length, isRoomLive()]).toEqual([[], 2, undefined])
  broken.delete('a')
  await streams.goLive()
  expect([listed(), isRoomLive()]).toEqual([['a active', 'b error'], true])
  expect(readPrelaunchStreams('demo', '')).toMatchObject([{ destinationId: 'b' }])
  // goLive works as a toggle. One destination was live, so this press ends the stream instead of
  // retrying b.
  await streams.goLive()
  expect([listed(), isRoomLive()]).toEqual([[], false])

  // A typed destination is not in the stored plan, so the page itself must remember it. The
  // presses that follow end the stream, fail to start x, and then start it once it works again.
  await streams.startStreamDestination(typed('x'))
  await streams.goLive()
  broken.add('x')
  await streams.goLive()
  broken.delete('x')
  await streams.goLive()
  expect(listed(), 'a typed one that failed is tried again').toEqual(['x active'])
})

it('goes live again to all that the host had chosen, after ending the stream', async () => {
  const { streams, listed, isRoomLive } = openStudio()
  // Nothing is planned, so this starts the room's own stream, and the two destinations join it.
  // Ending and starting again must bring back all three in the same order.
  await streams.goLive()
  for (const request of [typed('twitch'), saved('a')]) await streams.startStreamDestination(request)
  const chosen = listed()
  await streams.goLive()
  expect([listed(), isRoomLive()]).toEqual([[], false])
  await streams.goLive()
  expect([listed(), isRoomLive()]).toEqual([chosen, true])

  // Removing the own stream changes the choice as well: the next press ends the rest, and the one
  // after it restores only twitch and a. The typed key survives for that in memory, never in the
  // storage.
  await streams.stopStreamDestination(streams.get().streams.find(isOwnStream)!.id)
  await streams.goLive()
  await streams.goLive()
  expect(listed()).toEqual(['twitch active', 'a active'])
  expect(JSON.stringify(sessionStorage)).not.toContain('hush')
})

// With a name, the message says which destination to look at. Without one it falls back on
// numbers: a started and b did not, which gives "Started 1, but 1 destination".
it.each([
  [
    [saved('b')],
    'b did not confirm a live connection. Check the stream key and server URL in streaming settings.',
  ],
  [
    [{ ...saved('b'), name: '', platform: '' }],
    'Started 1, but 1 destination needs to be started from the streaming settings.',
  ],
])('tells what has not started, also without a name for it', async (picked, words) => {
  persistPrelaunchStreams('demo', '', [saved('a'), ...picked])
  const { streams, broken, toasts } = openStudio()
  broken.add('b')
  await streams.goLive()
  expect(toasts.descriptions().at(-1)).toBe(words)
})

it('takes each confirmed stop out at once, and keeps what still broadcasts', async () => {
  // Read at each stop request. The first answer denies that x was deleted and does not mention
  // twitch, so twitch leaves the list and x stays as an error. The empty second answer lets x go
  // too.
  let results = [{ converterId: 'x', deleted: false }]
  const { streams, listed, isRoomLive, toasts } = openStudio({
    'POST /agora/streaming/stop': () => ({ results }),
    'POST /webinar-broadcast/demo/stop': () => refusal(500),
  })
  await streams.goLive()
  for (const platform of ['x', 'twitch']) await streams.startStreamDestination(typed(platform))
  await streams.stopLive()
  expect(listed()).toEqual(['Halvo Webinar CDN live', 'x error'])
  results = []
  await streams.stopLive()
  // The server refuses to stop the room's own broadcast, so it stays listed and the room stays
  // live. Announcing the end would be wrong while viewers still receive it.
  expect([listed(), isRoomLive()]).toEqual([['Halvo Webinar CDN live'], true])
  expect(toasts.titles().at(-1)).toBe('Live Stream Error')
})

it('lists no stream any more that another host has ended', async () => {
  const { studio, room, streams, listed } = openStudio()
  followEndByOthers(studio, new AbortController().signal)
  await streams.goLive()
  await streams.startStreamDestination(typed('x'))
  // The mocked announcement does not come back to the page, so the flag is set by hand. It has to
  // be true first, because it is the change from true to false that tells of the end.
  room.patch({ isLiveStreaming: true })
  expect(listed()).toEqual(['Halvo Webinar CDN live', 'x active'])
  room.patch({ isLiveStreaming: false })
  expect(listed()).toEqual([])
})

it('lists what is left when another host has ended some of the streams', async () => {
  const { studio, room, streams, listed } = openStudio()
  // A plain emitter plays the room's socket, so the test can deliver the server's notice itself.
  const socket = new EventEmitter()
  room.patch({ socket: socket as unknown as RoomSocket })
  followEndByOthers(studio, new AbortController().signal)
  await streams.goLive()
  for (const platform of ['x', 'twitch']) await streams.startStreamDestination(typed(platform))
  const tell = (ended: RoomNotices['meeting-state:streams-ended']) =>
    socket.emit('meeting-state:streams-ended', ended)
  // An id that this page does not list is ignored. The room's own stream has no converter id here
  // and is ended by the separate flag.
  tell({ converterIds: ['x', 'of another page'], ownStream: false })
  expect(listed()).toEqual(['Halvo Webinar CDN live', 'twitch active'])
  tell({ converterIds: [], ownStream: true })
  expect(listed()).toEqual(['twitch active'])
})

it.each([
  ['saved', [saved('a'), saved('b')], ['a active', 'b active']],
  ['typed, whose key is gone', [saved('a'), typed('x')], []],
])('lists after a reload what it streams to (%s)', async (_, started, listedAgain) => {
  // Two pages share one sessionStorage, which makes the second a reload of the first. The equal
  // liveSessionId marks both as the same live session.
  const before = openStudio()
  before.room.patch({ liveSessionId: 'session' })
  for (const request of started) await before.streams.startStreamDestination(request)
  const { studio, room, streams, listed, sent } = openStudio()
  room.patch({ isLiveStreaming: true, liveSessionId: 'session' })
  render(
    <StudioContext value={studio}>
      <StreamsService />
    </StudioContext>,
  )
  // One typed destination is enough to leave the whole list empty, even though a is a saved one.
  // Where all are saved, the list returns and can be used: stopping a sends b as what remains.
  expect(listed()).toEqual(listedAgain)
  if (listedAgain.length === 0) return
  await streams.stopStreamDestination('stream-destination-a')
  expect([sent.at(-1)?.body, listed()]).toMatchObject([{ destinationIds: ['b'] }, ['b active']])
})

it('ends a stream that the page no longer lists, as after a reload', async () => {
  const { studio, room, sent, isRoomLive } = openStudio()
  room.patch({ isLiveStreaming: true })
  render(
    <StudioContext value={studio}>
      <StreamsPanel />
    </StudioContext>,
  )
  fireEvent.click(screen.getByRole('button', { name: /^Streams/ }))
  fireEvent.click(await screen.findByRole('button', { name: 'End Stream' }))
  await expect.poll(isRoomLive).toBe(false)
  const changes = sent.filter(({ method }) => method === 'POST')
  // The page does not know what is running, so it ends both kinds: first the outside streams, then
  // the room's own broadcast.
  expect(changes.map(({ path }) => path)).toEqual(['/agora/streaming/stop', '/webinar-broadcast/demo/stop'])
})

it('stops a single channel that a colleague has started, also in a webinar, and leaves the others on air', async () => {
  // What the server reports as running, including the page's own converter. The panel offers the
  // colleague's channels from this answer, not from the page's list.
  const converters = ['own', 'main', 'second'].map((name) => ({
    converterId: name,
    stopCapability: name,
    name,
  }))
  const { studio, room, streams, sent, listed } = openStudio({
    'GET /agora/streaming/running': () => ({ converters }),
  })
  await streams.startStreamDestination(saved('own'))
  room.patch({ isLiveStreaming: true, snapshot: { ...EMPTY_SNAPSHOT, webinarLaunchedAt: 1 } })
  render(
    <StudioContext value={studio}>
      <StreamsPanel />
    </StudioContext>,
  )
  fireEvent.click(screen.getByRole('button', { name: /^Streams/ }))
  fireEvent.click(await screen.findByRole('button', { name: 'Stop main' }))
  await expect.poll(() => screen.queryByRole('button', { name: 'Stop main' })).toBeNull()
  // Only main is named and all is false, so the other converters keep running. The page's own
  // entry is untouched as well.
  expect(sent.at(-1)).toMatchObject({
    path: '/agora/streaming/stop',
    body: { converterStops: [{ converterId: 'main' }], all: false },
  })
  expect(screen.getAllByRole('button', { name: /^Stop / })).toHaveLength(1)
  expect(listed()).toEqual(['own active'])
})

it.each(['studio', 'viewer'])(
  'says after the end of a stream that people in the room still watch (%s)',
  async (page) => {
    const { studio, room, toasts } = openStudio()
    // Viewers can be known in two ways, as a participant in the room or as an entry in the
    // webinar's viewer list. Each case fills just one of them, so the notice must heed both.
    const viewer = { agoraUid: '7', role: 'viewer', connectionState: 'connected' } as RoomParticipant
    const participants: Record<string, RoomParticipant> = page === 'studio' ? { 7: viewer } : {}
    if (page === 'viewer') webinarViewersOf(studio).set([{ sessionId: 's', name: 'Mia' }])
    room.patch({ isLiveStreaming: true, snapshot: { ...EMPTY_SNAPSHOT, participants } })
    await goLive(studio)
    expect(toasts.titles().at(-1)).toBe('You are off air')
  },
)

// Channel a belongs to the workspace, so it may outlast the host if a colleague with an account
// remains. A guest has no account and cannot look after it, and after the end for all nobody
// should, so both streams end.
it.each([
  ['a colleague', { role: 'cohost', accountUserId: 'ada' }, false, ['x']],
  ['a guest', { role: 'attendee', accountUserId: null }, false, ['x', 'a']],
  ['nobody after the end for all', { role: 'cohost', accountUserId: 'ada' }, true, ['x', 'a']],
])(
  "ends a leaving host's streams, but not those to the workspace's channels where %s stays",
  async (...given) => {
    const [, stays, isMeetingEnded, ended] = given
    const { streams, room, sent, isRoomLive } = openStudio()
    for (const request of [typed('x'), saved('a')]) await streams.startStreamDestination(request)
    const other = { ...stays, connectionState: 'connected' } as RoomParticipant
    room.patch({ isMeetingEnded, snapshot: { ...EMPTY_SNAPSHOT, participants: { 7: other } } })
    await streams.stopOnLeave()
    const { converterStops } = sent.at(-1)!.body as { converterStops: { converterId: string }[] }
    expect(converterStops.map(({ converterId }) => converterId)).toEqual(ended)
    // One stopped stream means that a is still on air, so the room must stay live. With two
    // stopped, nothing is left and it is announced as ended.
    expect(isRoomLive()).toBe(ended.length === 1)
  },
)

it.each([
  ['livestream', 'Viewers wait until you go live again.'],
  ['meeting', 'Viewers in this room still see and hear you.'],
] as const)(
  'says what viewers of a planned %s see after the end of its stream',
  async (sessionType, words) => {
    const { studio, room, streams, toasts } = openStudio({
      'GET /webinar-viewer/demo/status': () => ({ webinarId: 'e'.repeat(24) }),
    })
    webinarViewersOf(studio).set([{ sessionId: 's', name: 'Mia' }])
    room.patch({ isLiveStreaming: true, snapshot: { ...EMPTY_SNAPSHOT, sessionType } })
    // The event must be known before the stream stops, since the wording is meant for a planned
    // session. The session type then decides whether viewers have to wait or still see the host in
    // the room.
    await heldEventOf(studio).ask()
    await streams.stopLive()
    expect(toasts.descriptions().at(-1)).toBe(words)
  },
)

it('leaves the room live with its own stream, which outlasts the host who leaves', async () => {
  const { streams, isRoomLive } = openStudio()
  await streams.startStreamDestination(typed('x'))
  await streams.stopOnLeave()
  expect(isRoomLive()).toBe(false)
  // The room's own stream does not depend on this host's page, so leaving neither stops it nor
  // announces an end, unlike x before it.
  await streams.startStreamDestination({ ...typed('halvo_cdn'), streamUrl: '', streamKey: '' })
  await streams.stopOnLeave()
  expect(isRoomLive()).toBe(true)
})

// A 409 is final and gets a single post, while a 500 is tried five times in all.
it.each([
  [200, 1],
  [409, 1],
  [500, 5],
])('posts a new composition, again only when it was rejected (%i)', async (status, posts) => {
  vi.useFakeTimers()
  vi.spyOn(logger, 'warn').mockImplementation(() => {})
  const { studio, room, media, streams, sent } = openStudio({
    'POST /agora/streaming/layout': () => refusal(status),
  })
  streamLayoutRefresh(studio, new AbortController().signal)
  await streams.startStreamDestination(typed('x'))
  // Two changes in quick succession lead to one composition, the latest: no post for [7] alone is
  // expected, only [7, 8].
  for (const uids of [['7'], ['7', '8']])
    media.patch({ participants: uids.map((rawUid) => ({ rawUid }) as ParticipantTile) })
  await vi.advanceTimersByTimeAsync(60_000)
  // The host visits a breakout room, which the streams do not show.
  room.patch({ stageScope: 'breakout' })
  media.patch({ participants: [{ rawUid: '9' } as ParticipantTile] })
  await vi.advanceTimersByTimeAsync(60_000)
  const layouts = sent.filter(({ path }) => path.endsWith('/layout'))
  // The list must match in length too, so it also proves that participant 9 from the breakout room
  // was never posted.
  expect(layouts.map(({ body }) => body)).toMatchObject(
    Array.from({ length: posts }, () => ({ streamUids: [7, 8] })),
  )
})

it('puts the own shared screen into the picture, and into its focus', () => {
  const { studio, media, room } = openStudio()
  const tile = (rawUid: string, isLocal: boolean) =>
    ({ rawUid, ownerUid: rawUid, isLocal }) as ParticipantTile
  media.patch({ participants: [tile('7', true), tile('8', false)], activeSpeakerId: '8' })
  expect(compositionOf(studio)).toEqual({ streamUids: [7, 8], focusStreamUid: 8 })
  // The shared screen is a stream of its own, 99, beside the camera 7. It takes the focus from the
  // active speaker 8.
  media.patch({ isScreenSharing: true, screenShareUid: '99' })
  expect(compositionOf(studio)).toEqual({ streamUids: [7, 8, 99], focusStreamUid: 99 })
  // Hana is backstage, so neither her camera nor her screen is in the stream.
  const participants = { 7: { participantId: 'hana' } as RoomParticipant }
  room.patch({ greenRoomParticipants: ['hana'], snapshot: { ...EMPTY_SNAPSHOT, participants } })
  // Participant 7 is backstage, so 7 and the screen 99 both drop out, and the focus falls back to
  // speaker 8 rather than pointing at a stream outside the picture.
  expect(compositionOf(studio)).toEqual({ streamUids: [8], focusStreamUid: 8 })
})

it.each([
  [200, 1, ['Halvo Webinar CDN live']],
  [503, 1, []],
  [403, 0, []],
])(
  'starts a webinar with its broadcast, or without one unless that is forbidden (%i)',
  async (status, launches, list) => {
    const { studio, listed, emitSessionUpdate } = openStudio({
      'POST /webinar-broadcast/demo/start': () => refusal(status),
    })
    // Two presses at the same moment must lead to one launch at most. A 503 still launches the
    // webinar without its broadcast, while a 403 prevents the launch.
    await Promise.all([startStudioWebinar(studio), startStudioWebinar(studio)])
    expect([emitSessionUpdate.mock.calls.length, listed()]).toEqual([launches, list])
  },
)

it('starts no second broadcast for a webinar that a co-host has just launched', async () => {
  const { studio, room, sent, emitSessionUpdate, toasts } = openStudio()
  // The room is asked for its current state, and webinarLaunchedAt shows that the launch has
  // happened. Nothing is then sent, announced or reported to the host.
  const running = { sessionId: 'demo-1', meetingStartedAt: 1, webinarLaunchedAt: 2 }
  room.patch({ requestLiveSessionState: async () => running })
  await startStudioWebinar(studio)
  expect([sent, emitSessionUpdate.mock.calls, toasts.shown]).toEqual([[], [], []])
})

it.each([
  ['', '', 0, ['POST /agora/streaming/start']],
  ['event', 'event', 1, ['POST /webinar-broadcast/demo/start', 'POST /agora/streaming/start']],
  ['', 'event', 1, ['POST /webinar-broadcast/demo/start', 'POST /agora/streaming/start']],
])(
  'goes live by the link of %j, in a room that holds %j, for %i waiting audience, and to the planned destination',
  async (...given) => {
    const [webinarId, heldId, launches, expected] = given
    persistPrelaunchStreams('demo', webinarId, [saved('yt')])
    const routes = { 'GET /webinar-viewer/demo/status': () => ({ webinarId: heldId }) }
    const { studio, room, sent, emitSessionUpdate } = openStudio(routes, webinarId)
    room.patch({ sessionType: 'livestream' })
    await heldEventOf(studio).ask()
    await goLive(studio)
    // Waits until the planned destination is no longer pending, because counting requests earlier
    // could miss its start. Where an event is held, its broadcast has to come first.
    await vi.waitFor(() => expect(streamsOf(studio).get().pending).toEqual([]))
    expect(emitSessionUpdate).toHaveBeenCalledTimes(launches)
    const changes = sent.filter(({ method }) => method !== 'GET')
    expect(changes.map(({ method, path }) => `${method} ${path}`)).toEqual(expected)
  },
)

// Ten minutes ahead starts at once, ninety asks first. The third start lies 90 - 10080 = -9990
// minutes ahead, almost a week ago, but a weekly series has its next date in 90 minutes, so it
// asks too. UTC has no clock change that could shift that date.
it.each([
  [10, 1, {}],
  [90, 0, {}],
  [90 - 7 * 24 * 60, 0, { recurringEvent: true, frequency: 'weekly', timezone: 'UTC' }],
])(
  'starts an event that was planned for in %i minutes %i times without a question',
  async (minutes, launches, series) => {
    const scheduled_start = new Date(Date.now() + minutes * 60_000).toISOString()
    const routes = { 'GET /auth/webinar/event/public': () => ({ webinar: { scheduled_start, ...series } }) }
    const { studio, emitSessionUpdate } = openStudio(routes, 'event')
    await goLive(studio)
    const { startEarly } = studio.panels.get().dialogs
    await vi.waitFor(() => expect(emitSessionUpdate).toHaveBeenCalledTimes(launches))
    expect(startEarly?.isOpen === true).toBe(launches === 0)
  },
)

it.each([
  [{ status: 'cancelled' }, 'This event was cancelled'],
  [{ room_id: 'other' }, 'This event was moved to another room'],
])('starts nothing for an event that a colleague has made %o meanwhile', async (webinar, told) => {
  const routes = { 'GET /auth/webinar/event/public': () => ({ webinar }) }
  const { studio, emitSessionUpdate, toasts } = openStudio(routes, 'event')
  await goLive(studio)
  expect(toasts.titles()).toEqual([told])
  // A toast alone is not enough: the webinar must not launch, since its audience was told
  // otherwise or waits in another room.
  expect(emitSessionUpdate).not.toHaveBeenCalled()
})

it('asks whether it is early for the event that the room holds, not for the one before', async () => {
  const inDays = (days: number) => ({
    webinar: { scheduled_start: new Date(Date.now() + days * 24 * 3_600_000).toISOString() },
  })
  const routes = {
    'GET /webinar-viewer/demo/status': () => ({ webinarId: 'next' }),
    'GET /auth/webinar/former/public': () => inDays(7),
    'GET /auth/webinar/next/public': () => inDays(0),
  }
  const { studio, emitSessionUpdate } = openStudio(routes, 'former')
  await goLive(studio)
  await vi.waitFor(() => expect(emitSessionUpdate).toHaveBeenCalledTimes(1))
})
