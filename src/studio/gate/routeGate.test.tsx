/*
 * Mounts the Studio's route gate against faked API answers and checks which screen a person ends
 * up on. The prejoin screen, the Studio page and the guest waiting room are mocked by small
 * components, whose buttons call the gate's own callbacks. `openStudio` goes through the router as
 * a visitor would, while `waitFor` renders the waiting room alone; both return the query cache, so
 * that a test can change an answer and then invalidate it. Session storage is emptied before each
 * test, but the mount counter `stays.begun` runs on, so it can only be compared with an earlier
 * reading.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, cleanup, fireEvent, render, screen, waitFor as waitUntil } from '@testing-library/react'
import { useState } from 'react'
import { MemoryRouter, Route, Routes, useLocation } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DAY_MS } from '@protocol/durations'
import type { GuestWaitingRoomProps } from '@/entry/waiting-room/screen/GuestWaitingRoom'
import { wait } from '@/lib/async/wait'
import { AuthProvider } from '@/lib/session/AuthProvider'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { useChatComposerDraft } from '@/realtime/room/ChatComposerProvider'
import type { StudioEntry, StudioGate } from '../state/StudioEntry'
import { rememberPrejoin } from './prejoinMemory'
import StudioWaitingRoom from './screens/StudioWaitingRoom'
import { readStudioAddress } from './studioAddress'
import StudioRouteGate from './StudioRouteGate'

vi.mock('./screens/StudioPrejoin', () => ({ default: () => 'The prejoin screen' }))
// The mocked page writes a draft and asks for the waiting room in the same click. It is unmounted
// after that, so the draft can only show again if it is held above the page.
vi.mock('../StudioPage', () => ({
  default: function Page({ gate }: { gate: StudioGate }) {
    const [{ channel }, update] = useChatComposerDraft('demo')
    const write = () => {
      update((state) => ({ ...state, channel: 'Hana' }))
      gate.onWaitingRoomRequired()
    }
    return <button onClick={write}>Writes to {channel}</button>
  },
}))
/**
 * Vitest lifts `vi.mock` calls above the rest of the module. `vi.hoisted` lifts this counter with
 * them, so that the mocked component can refer to it.
 */
const stays = vi.hoisted(() => ({ begun: 0 }))
vi.mock('@/entry/waiting-room/screen/GuestWaitingRoom', () => ({
  GuestWaitingRoom({ meetingId, onAdmitted, onRoomUnknown }: GuestWaitingRoomProps) {
    // A state initializer runs once per mount and not on re-renders, so this counts how often a
    // stay in the waiting room began afresh.
    useState(() => (stays.begun += 1))
    return (
      <>
        <button onClick={onAdmitted}>Waiting</button>
        <button onClick={onRoomUnknown}>Knows {meetingId}</button>
      </>
    )
  },
}))

// `rememberPrejoin` writes to session storage. Choices left over from one test would carry the
// next one past the prejoin screen.
beforeEach(() => sessionStorage.clear())
afterEach(cleanup)

/** Somebody opens the personal link of a meeting that has ended. */
function openLink({ isStillIn = false, meetingEnded = true }) {
  // The public event says `ended` in every case. What differs is whether the registration's own
  // meeting has ended and whether the person is still in the room.
  fakeApi({
    'GET /auth/webinar/first/public': () => ({ status: 'ended', registration_target_id: 'first' }),
    'GET /auth/registration-by-token/demo/r1': () => ({ success: true, meeting: { meetingEnded } }),
    'GET /element/meeting-by-name': () => ({ meeting: { id: 'm1', roomId: 'demo', isStillIn } }),
  })
  openStudio('room=demo&guest=true&webinarId=first&r=r1')
}

function openStudio(search: string) {
  // Without retries a refused lookup fails at once, instead of after the library's growing pauses.
  const cache = new QueryClient({ defaultOptions: { queries: { retry: false } } })
  render(
    <QueryClientProvider client={cache}>
      <AuthProvider>
        <MemoryRouter initialEntries={[`/Studio?${search}`]}>
          <Routes>
            <Route path="/Studio" element={<StudioRouteGate />} />
            <Route path="/PostEventReplay" element={<Replay />} />
          </Routes>
        </MemoryRouter>
      </AuthProvider>
    </QueryClientProvider>,
  )
  return cache
}

/**
 * Printing the query lets a test check what is handed on: `webinar_id` and `r` arrive, `room` and
 * `guest` do not.
 */
const Replay = () => `The replay of ${useLocation().search}`

/** Screens load only when they are needed, which takes long on a busy machine. */
const PATIENCE = { timeout: 10_000 }

it.each([
  [{ isStillIn: true }, 'The prejoin screen'],
  [{ meetingEnded: false }, 'The prejoin screen'],
  [{}, 'The replay of ?webinar_id=first&r=r1'],
])('leads to the replay of an ended event, but nobody for whom it goes on: %j', async (facts, shown) => {
  openLink(facts)
  expect(await screen.findByText(shown, {}, PATIENCE)).toBeTruthy()
})

// Both cases ask for `configureStreaming=1` as the host, so `isOnAir` alone decides whether the
// setup step is passed over.
it.each([
  [false, 'Pick your platforms before the room opens.'],
  [true, 'The prejoin screen'],
])('asks for destinations before a quick live stream, but not while it is on air', async (isOnAir, shown) => {
  fakeApi({
    'GET /element/meeting-by-name': () => ({ meeting: { id: 'm1', roomId: 'demo', role: 'host', isOnAir } }),
    'GET /integrations/streaming-destinations': () => ({ destinations: [] }),
  })
  openStudio('room=demo&type=livestream&configureStreaming=1')
  expect(await screen.findByText(shown, {}, PATIENCE)).toBeTruthy()
})

it('tells a patient with an earlier mail that the visit was moved to another room', async () => {
  fakeApi({
    'GET /element/meeting-by-name': () => ({ meeting: { id: 'm1', roomId: 'demo', kind: 'visit' } }),
    'GET /telehealth/visits/demo/invite-status': () => ({ applies: true, valid: false, isElsewhere: true }),
  })
  openStudio('room=demo&guest=true')
  expect(await screen.findByText('This link no longer opens your visit', {}, PATIENCE)).toBeTruthy()
})

/**
 * Renders the waiting room without the gate around it. The entry is cast from the few fields given
 * here, so a test whose path reads another field has to pass it in `entry`. The planned start lies
 * far ahead, which keeps the meeting in the future.
 */
function waitFor(entry: Partial<StudioEntry>, search = '') {
  const cache = new QueryClient()
  const planned = { scheduled_start: '2099-01-05T15:00:00Z' }
  const room = { key: 'demo', record: {} }
  const known = { room, ownerBrand: {}, webinarId: '', isVisitRoom: false, ...entry } as StudioEntry
  const address = readStudioAddress(search, 'demo')
  render(
    <QueryClientProvider client={cache}>
      <MemoryRouter>
        <StudioWaitingRoom
          {...{
            entry: known,
            address,
            planned,
            isNotStarted: true,
            onAdmitted: vi.fn<() => void>(),
            onRoomDeleted: vi.fn<() => void>(),
            onIdInUse: vi.fn<() => void>(),
          }}
        />
      </MemoryRouter>
    </QueryClientProvider>,
  )
  return cache
}

// Each kind of person learns of the cancellation from a different route: the public event for
// registrants, the room lookup for invited people, the invite status for patients. One flag
// switches all three, and the expected wording shows which path was taken.
it.each([
  ['registered for it', { webinarId: 'first' }, '', 'This event has been cancelled.'],
  ['were invited to it', {}, '?eventName=Planning', 'This event was cancelled'],
  ['are its patient', { isVisitRoom: true }, '', 'This visit was cancelled'],
])('tells people who wait for a meeting, and %s, that it was called off', async (_, entry, search, told) => {
  let isCancelled = false
  fakeApi({
    'GET /auth/webinar/first/public': () => ({
      status: isCancelled ? 'cancelled' : 'scheduled',
      session_noun: 'meeting',
    }),
    'GET /element/meeting-by-name': () => ({ meeting: { id: 'm1', roomId: 'demo', isCancelled } }),
    'GET /telehealth/visits/demo/invite-status': () => ({ applies: true, valid: true, isCancelled }),
  })
  const cache = waitFor(entry, search)
  expect(await screen.findByText('Waiting')).toBeTruthy()
  // The first answers must have settled as not cancelled before the flag flips. Otherwise the test
  // could pass without a change ever reaching somebody who was already waiting.
  await vi.waitFor(() => expect(cache.isFetching()).toBe(0))
  isCancelled = true
  await cache.invalidateQueries()
  expect(await screen.findByText(told)).toBeTruthy()
})

it('asks anew for a patient whose visit was over, once their doctor is back', async () => {
  let valid = false
  fakeApi({ 'GET /telehealth/visits/demo/invite-status': () => ({ applies: true, valid }) })
  const cache = waitFor({ isVisitRoom: true })
  await cache.invalidateQueries()
  // Read only after the closed visit's answer is in, so that mounts up to here, including those of
  // earlier tests, don't count.
  const { begun } = stays
  valid = true
  await cache.invalidateQueries()
  // The waiting room is keyed by whether the visit is open. When `valid` turns true the key
  // changes, and React mounts it anew exactly once.
  await waitUntil(() => expect(stays.begun).toBe(begun + 1))
})

const LOBBY = { id: 'm1', roomId: 'demo', waitingRoomEnabled: true }

/** A guest who has passed the prejoin screen before. */
function returnToRoom() {
  // The scope has to match the address opened below: `recallPrejoin` compares `roomScope` with the
  // room, and an empty token spares it the check of a personal link.
  const scope = { roomScope: 'demo', registrationToken: '', webinarId: '' }
  rememberPrejoin(
    { name: 'Gus', isCameraOn: false, isMicOn: false },
    { ...scope, isGuest: true, waitingForSession: false },
  )
  return openStudio('room=demo&guest=true')
}

it.each([
  ['the room has another link now', () => ({ meeting: { ...LOBBY, roomId: 'new-link' } }), 'Knows new-link'],
  ['it leads nowhere any more', () => refusal(400), 'This room is no longer available'],
])('looks the link of people who wait up again when their room is gone: %s', async (_, answer, shown) => {
  // The handler is replaced in this same object after the first lookup, so the lookup that follows
  // the click gets the new answer.
  const routes = { 'GET /element/meeting-by-name': (): object => ({ meeting: LOBBY }) }
  fakeApi(routes)
  returnToRoom()
  const gone = await screen.findByText('Knows demo', {}, PATIENCE)
  routes['GET /element/meeting-by-name'] = answer
  fireEvent.click(gone)
  expect(await screen.findByText(shown, {}, PATIENCE)).toBeTruthy()
})

it('keeps what somebody was writing while they are sent to the waiting room', async () => {
  fakeApi({ 'GET /element/meeting-by-name': () => ({ meeting: { id: 'm1', roomId: 'demo' } }) })
  returnToRoom()
  fireEvent.click(await screen.findByText('Writes to Everyone', {}, PATIENCE))
  // Clicking "Waiting" calls `onAdmitted`, which brings the page back as a new mount.
  fireEvent.click(await screen.findByText('Waiting', {}, PATIENCE))
  expect(await screen.findByText('Writes to Hana', {}, PATIENCE)).toBeTruthy()
})

// Invalidating refetches what is in use. At the door that means a second lookup, while during a
// meeting the count has to stay at one, so that a refresh doesn't disturb people inside.
it.each([
  ['once during a meeting', returnToRoom, 'Writes to Everyone', 1],
  ['again at its door', () => openStudio('room=demo&guest=true'), 'The prejoin screen', 2],
])('looks a room up %s when the page reads everything again', async (_, open, shown, times) => {
  const sent = fakeApi({ 'GET /element/meeting-by-name': () => ({ meeting: { id: 'm1', roomId: 'demo' } }) })
  const cache = open()
  await screen.findByText(shown, {}, PATIENCE)
  await cache.invalidateQueries()
  expect(sent.filter(({ path }) => path.startsWith('/element/meeting-by-name'))).toHaveLength(times)
})

it.each([
  ['again', () => ({ meeting: { id: 'm1', roomId: 'demo' } }), 1],
  ['no more after a failure, which would take away what they have entered', () => refusal(403), 0],
])('looks a room up %s for somebody who comes back to its door the next day', async (_, answer, lookups) => {
  const sent = fakeApi({ 'GET /element/meeting-by-name': answer })
  openStudio('room=demo&guest=true')
  const prejoin = await screen.findByText('The prejoin screen', {}, PATIENCE)
  const before = sent.length
  // Fake timers are not switched on, so this moves only the date. The real timers keep running,
  // which the wait of 50 ms below depends on.
  vi.setSystemTime(Date.now() + DAY_MS)
  // The query library listens for this event on the window, so it must bubble up from the document
  // to count as a return to the page.
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
  await act(() => wait(50))
  // Also puts the real date back, before the assertions can fail and leave it shifted for later
  // tests.
  vi.useRealTimers()
  // `before` counts requests of all kinds, so the total may grow by the one expected lookup and by
  // nothing else.
  expect(sent).toHaveLength(before + lookups)
  expect(screen.getByText('The prejoin screen')).toBe(prejoin)
})
