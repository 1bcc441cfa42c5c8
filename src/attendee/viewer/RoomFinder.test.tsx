/*
 * Opens the viewer page at an address, fakes the server's answer to the room lookup and checks
 * where the visitor ends up. `open` sets the address, renders the routes and returns the requests
 * sent. The lifecycle gate, the webinar query and the room's own gates are replaced, so the tests
 * end at a line of text that names the room and the webinar. The tests share the browser's address
 * and the `event` object, so `event` is reset after each test and `open` sets the address anew.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { BrowserRouter, Route, Routes } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal, type SentRequest } from '@/lib/testing/fakeApi'
import type { FoundRoom } from './ViewerGates'
import ViewerPage from './ViewerPage'

vi.mock('@/entry/event-gate/EventJoinLifecycleGate', () => ({
  EventJoinLifecycleGate: ({ children }: { children: unknown }) => children,
}))
/**
 * Vitest moves `vi.mock` calls above the imports, so a plain constant would not be set yet when a
 * factory reads it. Tests change the `webinar` field and keep the object, because the mock returns
 * this same object.
 */
const event = vi.hoisted(() => ({ webinar: null as object | null }))
vi.mock('../waiting-room/usePublicWebinar', () => ({ usePublicWebinar: () => event }))
// The other exports stay real: `RoomFinder` also takes `SignInRequired` from this module, and one
// row of the table expects its text.
vi.mock('./ViewerGates', async (original) => ({
  ...(await original<object>()),
  // Room `show` with webinar `w2` reads "At the door of show w2", so one text checks both values.
  ViewerGates: ({ roomId, address }: FoundRoom) => `At the door of ${roomId} ${address.webinarId}`,
}))

afterEach(() => {
  cleanup()
  event.webinar = null
  vi.unstubAllGlobals()
})

function open(query: string, answer: (asked: URLSearchParams) => object) {
  // Hands the lookup's query to the test, which can then answer by `name` or `pick`.
  const lookUp = ({ path }: SentRequest) => answer(new URLSearchParams(path.split('?')[1]))
  const sent = fakeApi({ 'GET /element/meeting-by-name': lookUp, 'GET /entities/attribution-link': () => [] })
  // Has to come before the rendering, since `BrowserRouter` takes its first location from the
  // window.
  window.history.replaceState(null, '', `/Viewer?${query}`)
  render(
    <BrowserRouter>
      <Routes>
        <Route path="/Viewer" element={<ViewerPage />} />
        <Route path="/Register" element="Registration" />
      </Routes>
    </BrowserRouter>,
  )
  return sent
}

const meeting = { roomId: 'show' }
const door = '/Register?webinar_id=w1'

// The rows pin down when a `door` is followed: on its own it leads to the registration, but not
// when it points to another site or when the address already names a webinar. A single entry in
// `choose` is not offered as a choice.
it.each([
  ['room=show', { door }, 'Registration'],
  ['room=show', { meeting, door: 'https://elsewhere.example/Register?' }, 'At the door of show'],
  ['room=show&webinarId=w2', { meeting, door }, 'At the door of show w2'],
  ['room=show', { meeting, choose: [{ pick: 'only' }] }, 'At the door of show'],
  ['room=show', { meeting: { ...meeting, authRequired: true } }, 'Sign in required for this private room.'],
  ['room=show', refusal(400), 'Room not found. Double-check the link or ID.'],
  ['room=show', refusal(403), 'Could not verify the room.'],
])('leads %s, answered with %j, to "%s"', async (query, answer, words) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  open(query, () => answer)
  expect(await screen.findByText(words)).toBeTruthy()
})

it('follows a name to its webinar once, and keeps the registration', async () => {
  const forward = { roomId: 'show', webinarId: 'w1' }
  // The answer for `show` carries the same forward again, so the test would never reach the door
  // if a forward to the present address were followed.
  open('room=tour&r=rita', (asked) => (asked.get('name') === 'show' ? { meeting, forward } : { forward }))
  await screen.findByText('At the door of show w1')
  expect(new URLSearchParams(window.location.search).get('r')).toBe('rita')
})

it('leads a registered person into the room when their webinar has become a meeting', async () => {
  event.webinar = { session_type: 'meeting' }
  open('room=show&type=webinar&webinarId=w1&r=rita', () => ({ meeting }))
  // No route here matches `/show`, so the address is checked instead of a text.
  await vi.waitFor(() => expect(window.location.pathname).toBe('/show'))
  expect(new URLSearchParams(window.location.search).get('r')).toBe('rita')
})

it('lets a person choose where a name means several sessions', async () => {
  const choose = ['Morning', 'Evening'].map((title) => ({
    title,
    roomId: 'show',
    webinarId: title.toLowerCase(),
  }))
  // The choices have no `pick` of their own, so the link falls back on `webinarId`: Evening asks
  // again with `pick=evening`, and the fake uses that as the room's id.
  open('room=tour', (asked) => (asked.has('pick') ? { meeting: { roomId: asked.get('pick') } } : { choose }))
  fireEvent.click(await screen.findByRole('link', { name: 'Evening' }))
  expect(await screen.findByText('At the door of evening')).toBeTruthy()
})

it.each([
  ['at once', { meeting: { ...meeting, id: 'm1' } }, 'At the door of show'],
  ['after the registration', { meeting: { ...meeting, id: 'm1' }, door }, 'Registration'],
])("counts the click on a co-host's link that leads into the room %s", async (_, answer, words) => {
  const sent = open('room=show&ref=c0de', () => answer)
  await screen.findByText(words)
  // The tracking code is imported on demand, so its request can come after the text. The
  // lookaheads accept the two parameters in either order.
  await vi.waitFor(() =>
    expect(sent.map(({ path }) => path)).toContainEqual(
      expect.stringMatching(/attribution-link\?(?=.*meeting_id=m1)(?=.*short_code=c0de)/),
    ),
  )
})
