/*
 * Tests the attendee's side: how stream errors add up, restarts and native playback, the choice of
 * banner, the way in, the chat and private messages. hls.js and the platform check are replaced by
 * fakes around one shared `library` object, through which a test sees the loaded addresses and
 * sends in errors. That object outlives a single test, so the cleanup after each one resets it.
 * Other tests fake the API or hand in live values, then look at what is shown or stored.
 */
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, describe, expect, it, vi } from 'vitest'
import type { ChatMessage } from '@/audience/chat/messages/chatMessage'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { readViewerAddress } from '../identity/viewerAddress'
import { rememberViewerPrejoin } from '../identity/viewerSession'
import type { OpenViewerSession } from '../join/OpenViewerSession'
import { usePrivateAnswers, usePrivateNotices } from './chat/privateMessages'
import { ViewerChatPanel } from './chat/ViewerChatPanel'
import { type BannerFacts, chooseBanner } from './stage/chooseBanner'
import { watchStreamErrors } from './stream/streamErrors'
import { StreamPlayback } from './stream/StreamPlayback'
import StreamStage from './stream/StreamStage'
import { ViewerSessionContext } from './useViewerSession'
import { ViewerGates } from './ViewerGates'

/**
 * Hoisted because `vi.mock` is moved above the imports, where an ordinary constant would not be
 * initialised yet. `report` is replaced by each player that listens for errors, so it reaches the
 * latest one.
 */
const library = vi.hoisted(() => ({ loaded: [] as string[], isApple: false, report: (_error: object) => {} }))

vi.mock('@/lib/platform/isSafariLike', () => ({ isSafariLike: () => library.isApple }))
vi.mock('hls.js/light', () => ({
  default: class {
    /**
     * The other event names are undefined here, and `on` ignores them. `ErrorTypes` is missing
     * too, so a reported error must not be fatal, or the handler would throw while comparing its
     * type.
     */
    static Events = { ERROR: 'error' }
    static isSupported = () => true
    on(event: string, listener: (event: string, details: object) => void) {
      if (event === 'error') library.report = (error) => listener(event, error)
    }
    levels = []
    stopLoad() {}
    destroy() {}
    attachMedia() {}
    loadSource = (address: string) => library.loaded.push(address)
  },
}))

afterEach(() => {
  // Components unmount while the fake timers are still in place, so intervals are cleared on the
  // clock that started them.
  cleanup()
  vi.useRealTimers()
  Object.assign(library, { loaded: [], isApple: false })
})

describe('the stream', () => {
  // `gone` counts towards the limit of two missing playlists; `slow` can end a stream only by
  // lasting too long.
  const gone = { details: 'levelLoadError', response: { code: 410 } }
  const slow = { details: 'fragLoadTimeOut' }

  // Events follow each other at `secondsApart`, and null stands for a good load. Two slow errors
  // at 16 s and 32 s span 16,000 ms, more than the 15,000 allowed, so the second ends the stream.
  // With a load between them the third event, at 48 s, opens a new window and gives null.
  it.each([
    ['two vanished playlists', [gone, gone], 1, 'manifest-removed'],
    ['a good load between them', [gone, null, gone], 1, null],
    ['errors for more than 15 s', [slow, slow], 16, 'extended-error-window'],
    ['errors far apart with a good load between', [slow, null, slow], 16, null],
    ['formats that the browser lacks', [{ details: 'manifestIncompatibleCodecsError' }], 1, 'unsupported'],
  ])('after %s', (_, events, secondsApart, end) => {
    let now = 0
    const errors = watchStreamErrors(() => now)
    const ends = events.map((error) => {
      now += secondsApart * 1_000
      return error ? errors.failed(error) : errors.recovered()
    })
    expect(ends.at(-1)).toBe(end)
  })

  function watch({ isAudioOnly = false } = {}) {
    const state = createLiveRecord({ seat: { playbackUrl: 'live', heartbeats: 1 } })
    // Answers with heartbeat 2, so the first request after a failure at heartbeat 1 already
    // confirms the seat.
    const askForSeat = () => state.patch({ seat: { playbackUrl: 'live', heartbeats: 2 } })
    const room = { joinState: createLive({ isJoined: true, ack: {} }) }
    const viewer = { state, askForSeat, room, isLiveStream: () => true }
    return render(
      <ViewerSessionContext value={viewer as unknown as OpenViewerSession}>
        <StreamStage playbackUrl="live" audioOnly={{ isOn: isAudioOnly, set() {} }} loaderBrand="neutral" />
      </ViewerSessionContext>,
    )
  }

  it.each([
    ['a long run of errors', slow, 2],
    ['a removed playlist', gone, 1],
  ])('is played anew, or stays over, after %s', (_, error, loads) => {
    // Has to come before `watch`: the error window takes hold of `Date.now` when the player is
    // made, and would otherwise read the real clock.
    vi.useFakeTimers()
    watch()
    // The first error opens the window and the second comes 20 s later. Two slow ones make a
    // failure; the seat is asked for 2 s after that, and the new player brings the loads to 2. Two
    // gone ones end the stream at the second, so the load count stays at 1.
    for (const ms of [20_000, 5_000]) {
      act(() => library.report(error))
      act(() => void vi.advanceTimersByTime(ms))
    }
    expect(library.loaded).toHaveLength(loads)
    // A single load means that nothing started the stream again, and just then the end card must
    // show.
    expect(screen.queryByText('This live session has ended.') !== null).toBe(loads === 1)
  })

  it('tells listeners without a picture how the sound is, in a line that stays', () => {
    const video = watch({ isAudioOnly: true }).container.querySelector('video')
    // The line is looked up once, while the loader is still showing. The later checks therefore
    // pass only if this same element gets new text, not if another one takes its place.
    const [line] = screen.getAllByRole('status')
    const after = (event: string) => {
      if (video) fireEvent(video, new Event(event))
      return line?.textContent
    }
    expect(line?.textContent).toBe('')
    // The record starts out paused, and metadata alone does not change that. `playing` then clears
    // the pause and leaves the mute that `play` has set.
    expect(after('loadedmetadata')).toBe('Audio-only is on. Audio is paused.')
    expect(after('playing')).toBe('Audio-only is on. Audio is muted.')
  })

  it("plays natively only in Apple's browsers, and there until that fails", () => {
    const play = (address: string) => {
      // Both elements claim native playback, so `isApple` alone decides which player is used.
      const video = Object.assign(document.createElement('video'), { canPlayType: () => 'maybe' as const })
      new StreamPlayback().play(video, address)
      return video
    }
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    play('chromium')
    library.isApple = true
    const video = play('safari')
    // The second address is missing because the element plays it itself. Its error event then
    // hands the same address to the library.
    expect(library.loaded).toEqual(['chromium'])
    video.dispatchEvent(new Event('error'))
    expect(library.loaded).toEqual(['chromium', 'safari'])
  })
})

// Each row names only what differs from `usual`, which is joined but reconnecting. The fourth row
// pins the order of the checks: a wait for the token rules out "rejoining" and goes before
// "unstable", so "busy" is told.
it.each<[Partial<BannerFacts>, string | null]>([
  [{ degradedFor: 'not-long' }, null],
  [{ degradedFor: 'a-while' }, 'reconnecting'],
  [{ degradedFor: 'long' }, 'unstable'],
  [{ degradedFor: 'long', tokenWait: 'busy', mediaConnectionLost: true }, 'busy'],
  [{ mediaConnectionLost: true }, 'rejoining'],
  [{ mediaConnectionLost: true, error: 'No way in' }, 'lost'],
  [{ joined: false, hasJoinTimedOut: true }, 'unreachable'],
])('a connection with %j is told as %s', (facts, banner) => {
  const usual: BannerFacts = {
    joined: true,
    connectionState: 'RECONNECTING',
    isConnectionRecovering: false,
    mediaConnectionLost: false,
    error: null,
    degradedFor: 'not-long',
    hasJoinTimedOut: false,
    tokenWait: null,
  }
  expect(chooseBanner({ ...usual, ...facts })).toBe(banner)
})

it('says why an attendee of a meeting still waits to come in', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Only the token request is refused; other requests get an empty answer.
  fakeApi({ 'POST /agora/rtc-token': () => refusal(503), '*': () => ({}) })
  rememberViewerPrejoin(['standup', ''], 'Rita')
  const address = readViewerAddress('room=standup')
  render(<ViewerGates address={address} roomId="standup" meeting={{}} webinar={null} />, {
    wrapper: MemoryRouter,
  })
  // Waits for the refusal to arrive, and lets the words appear in more than one place.
  expect((await screen.findAllByText(/It's busy right now/)).length).toBeGreaterThan(0)
})

it("leads whoever came by a room's plain link to the registration of the webinar that has begun in it", async () => {
  vi.spyOn(navigator, 'sendBeacon').mockReturnValue(true)
  // The refusal carries the webinar's id, and the link has to be built from it: "w9" must come
  // back as `webinar_id=w9`.
  const refused = { code: 'WEBINAR_REGISTRATION_REQUIRED', webinarId: 'w9' }
  fakeApi({ 'POST /webinar-viewer/show/admit': () => refusal(403, refused), '*': () => ({}) })
  rememberViewerPrejoin(['show', ''], 'Rita')
  const address = readViewerAddress('room=show&type=webinar')
  render(<ViewerGates address={address} roomId="show" meeting={{}} webinar={null} />, {
    wrapper: MemoryRouter,
  })
  const link = await screen.findByRole('link', { name: 'Register for this webinar' })
  expect(link.getAttribute('href')).toBe('/Register?webinar_id=w9')
})

it('shows the pictures and files that a host shares in the chat', async () => {
  // The message text is empty, so what is found below can come only from the attachment.
  const sent = (id: string, attachment: object) => ({ id, userId: 'host', message: '', ...attachment })
  const messages = [
    sent('picture', { image: 'https://files.example/stage.png' }),
    sent('deck', { file: { url: 'https://files.example/deck.pdf', name: 'deck.pdf', size: 1, type: null } }),
  ] as ChatMessage[]
  // The panel requires these, but nothing in this test types, sends or deletes.
  const unused = {
    typed: createLive(''),
    onSend: () => true,
    onRetry: () => {},
    onDelete: () => Promise.resolve({}),
  }
  render(<ViewerChatPanel messages={messages} disabled={false} canModerateChat={false} {...unused} />)
  await screen.findByAltText('Uploaded')
  await screen.findByRole('button', { name: 'Download deck.pdf' })
})

it('shows what a host answers, and what they have pinned', () => {
  const messages = [
    { id: 'question', userId: 'ida', user: 'Ida', message: 'When does it end?' },
    { id: 'answer', userId: 'host', message: 'At five', isPinned: true, replyTo: { id: 'question' } },
  ] as ChatMessage[]
  const unused = {
    typed: createLive(''),
    onSend: () => true,
    onRetry: () => {},
    onDelete: () => Promise.resolve({}),
  }
  render(<ViewerChatPanel messages={messages} disabled={false} canModerateChat={false} {...unused} />)
  const [, answer] = screen.getAllByRole('listitem')
  // `textContent` joins neighbouring elements without a space, hence "At fivePinned".
  expect(answer?.textContent).toMatch(/Replying to Ida: When does it end\?At fivePinned/)
})

it('keeps what was typed into the chat until the message was taken, also while the panel is gone', () => {
  // The first call refuses the message and later ones take it, which gives both outcomes in one
  // test.
  const onSend = vi.fn<(text: string) => boolean>().mockReturnValueOnce(false).mockReturnValue(true)
  const unused = { onRetry: () => {}, onDelete: () => Promise.resolve({}), canModerateChat: false }
  // Made once and rendered twice, so both panels share one `typed` value. That is where the text
  // outlives the unmounting.
  const panel = (
    <ViewerChatPanel messages={[]} disabled={false} typed={createLive('')} onSend={onSend} {...unused} />
  )
  const beforePause = render(panel)
  // Looked up on each use, because the second render brings a new field.
  const field = () => screen.getByLabelText<HTMLInputElement>('Chat message')
  fireEvent.change(field(), { target: { value: ' Hello ' } })
  fireEvent.submit(field())
  // A refused message stays as it was typed, spaces included. The accepted one below empties the
  // field and arrives trimmed as "Hello".
  expect(field().value).toBe(' Hello ')
  beforePause.unmount()
  render(panel)
  fireEvent.submit(field())
  expect([field().value, onSend.mock.lastCall]).toEqual(['', ['Hello']])
})

// A notice needs both a message to a single recipient and a closed chat; the second and third rows
// each take one of these away.
it.each([
  ['an answer to who looks at the questions', false, { recipientId: 'pia' }, 1],
  ['nothing to who reads the chat', true, { recipientId: 'pia' }, 0],
  ['nothing that everyone is told', false, { channel: 'Everyone' }, 0],
])('points out %s', (_, isChatOpen, message, count) => {
  const toasts = collectToasts()
  const listeners: ((notice: object) => void)[] = []
  const socket = { on: (_event: string, listener: never) => listeners.push(listener), off() {} }
  renderHook(() => usePrivateNotices(socket as never, isChatOpen, () => {}))
  // Calls each listener whatever event it was registered for, so the test does not depend on event
  // names.
  for (const tell of listeners)
    tell({ message: { id: 'm1', user: 'Hedda', message: 'A soft 4B', ...message } })
  expect(toasts.shown).toHaveLength(count)
})

it('answers a private message in private, and sends what was being written to everyone there', () => {
  const messages = createLive<object[]>([])
  const addressee = createLive<object | null>(null)
  const draft = createLive('Great ta')
  const viewer = { room: { chat: { messages, addressee } }, typed: { message: draft } } as never
  const hear = (message: object) =>
    messages.update((list) => [...list, { id: `m${list.length}`, ...message }])
  const hana = { id: 'hana', name: 'Hana' }
  const page = renderHook(() => usePrivateAnswers(viewer))
  hear({ userId: 'hana', user: 'Hana', message: 'What is your number?', recipientId: 'pia' })
  hear({ _own: true, userId: 'pia', message: 'Great talk', channel: 'Everyone' })
  // The private question came while "Great ta" was still being written, so the addressee must not
  // change yet, or words meant for everyone would go to one person. Emptying the draft lets it
  // change.
  expect(addressee.get()).toBeNull()
  draft.set('')
  expect(addressee.get()).toEqual(hana)

  hear({ _own: true, userId: 'pia', message: '555 0100', recipientId: 'hana', recipientName: 'Hana' })
  // Stands for an attendee who turns back to everyone after answering. The public message that
  // follows must not undo this.
  addressee.set(null)
  hear({ userId: 'gus', user: 'Gus', message: 'Hello', channel: 'Everyone' })
  expect(addressee.get()).toBeNull()
  page.unmount()
  // Mounted anew over the same messages and an empty draft, the hook picks the partner of the
  // private exchange again, although the addressee was null just before.
  renderHook(() => usePrivateAnswers(viewer))
  expect(addressee.get()).toEqual(hana)
})
