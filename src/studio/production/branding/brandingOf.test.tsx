/*
 * Drives a host's brand edits through `brandingOf` against a test room, and renders the brand
 * panels where the outcome is a button or a name on screen. The room is wired to its own
 * `emitBrandKitUpdate`: a sent brand comes back as the room's new `liveBrandKit`, which is the
 * answer that `brandingOf` waits for. Fake timers step through its pauses for sending and
 * settling, so those tests depend on the order of `change`, `patch` and advancing the clock.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { readStudioRoom } from '../../gate/lookups/lookUpRoom'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import { brandingOf } from './brandingOf'
import StudioBrandingPanel from './StudioBrandingPanel'
import { StudioBrandKitEditor } from './StudioBrandKitEditor'

// The console test waits with `findByText` and `waitFor` on real time, so fake timers mustn't leak
// out of the tests before it.
afterEach(() => void vi.useRealTimers())

/** A host whose room tells of each brand that reaches it. */
function openBranding() {
  vi.useFakeTimers()
  // The answer has to be a new object, because `brandingOf` compares identities to tell whether
  // the room has replied. While the join isn't confirmed the brand is dropped, as on a broken
  // connection.
  const emitBrandKitUpdate = vi.fn((liveBrandKit: object) => {
    if (room.get().isRoomJoinConfirmed) room.patch({ liveBrandKit: { ...liveBrandKit } })
  })
  const { studio, room } = createTestStudio({ as: 'host', room: { emitBrandKitUpdate } })
  return { ...brandingOf(studio), room, emitBrandKitUpdate }
}

it("keeps what is being typed against a late echo, and another host's change with it", () => {
  const { current, change, room, emitBrandKitUpdate } = openBranding()

  change({ lowerThirdName: 'Hana' })
  // An answer to an earlier keystroke: 'Ha' must lose to the 'Hana' being typed, while the other
  // host's frame colour must come through.
  room.patch({ liveBrandKit: { lowerThirdName: 'Ha', frameColor: '#ff8800' } })
  change({ logoUrl: '/late.png' })
  // Both changes fall within the 120 ms before sending, so they leave as one message that names
  // just the fields this host touched.
  vi.advanceTimersByTime(200)
  expect(emitBrandKitUpdate.mock.calls).toMatchObject([
    [
      { lowerThirdName: 'Hana', frameColor: '#ff8800', logoUrl: '/late.png' },
      ['lowerThirdName', 'lowerThirdHostUid', 'logoUrl'],
    ],
  ])

  // By now the 1,500 ms of settling are over and the room has answered, so this host's fields are
  // let go and 'Nora' from elsewhere shows.
  vi.advanceTimersByTime(2_000)
  room.patch({ liveBrandKit: { lowerThirdName: 'Nora' } })
  expect(current.get().lowerThirdName).toBe('Nora')
})

it.each([
  ['owner', '20'],
  ['admin', ''],
] as const)('a lower third that the hosting %s types is for the uid "%s"', (standing, uid) => {
  const { studio } = createTestStudio({
    as: 'host',
    entry: { room: { ...readStudioRoom('demo'), standing } },
    room: { snapshot: { ...EMPTY_SNAPSHOT, hostAgoraUid: '20' } },
  })
  const { current, change } = brandingOf(studio)
  change({ lowerThirdName: 'Hana' })
  expect(current.get().lowerThirdHostUid).toBe(uid)
})

// After 200 ms the first message is already lost, but settling hasn't run. After 5,000 ms settling
// has run too, and must have kept the change because the connection was down.
it.each([200, 5_000])('sends again what was changed during a break of %d ms', (breakMs) => {
  const { current, change, room } = openBranding()
  room.patch({ isRoomJoinConfirmed: false })
  change({ lowerThirdName: 'Hana' })
  vi.advanceTimersByTime(breakMs)
  room.patch({ isRoomJoinConfirmed: true, liveBrandKit: { lowerThirdName: 'Before' } })
  vi.advanceTimersByTime(5_000)
  expect([current.get().lowerThirdName, room.get().liveBrandKit]).toMatchObject([
    'Hana',
    { lowerThirdName: 'Hana' },
  ])
})

it('sends again what a link took that was dead already, but not without end', () => {
  const { change, room, emitBrandKitUpdate } = openBranding()
  // Swallows one message although the join is confirmed, so only the missing answer can trigger
  // the repeat.
  emitBrandKitUpdate.mockImplementationOnce(() => {})
  change({ lowerThirdName: 'Hana' })
  vi.advanceTimersByTime(5_000)
  expect(room.get().liveBrandKit).toMatchObject({ lowerThirdName: 'Hana' })

  emitBrandKitUpdate.mockClear().mockImplementation(() => {})
  change({ lowerThirdName: 'Refused' })
  vi.advanceTimersByTime(300_000)
  // One first attempt and 20 repeats. They come 1,500 ms apart, about 30 seconds in all, so 300
  // seconds would reveal further ones.
  expect(emitBrandKitUpdate).toHaveBeenCalledTimes(21)
})

it.each([
  ['the owner', { standing: 'owner' }, true, true],
  ['a host from another workspace', { standing: null }, true, false],
  ['a host without an account', { standing: null, user: null }, false, false],
] as const)(
  'offers %s only what the platform stores for them',
  (_, { standing, ...person }, uploads, draws) => {
    fakeApi({ '*': () => [] })
    const entry = { room: { ...readStudioRoom('demo'), documentId: 'r', standing }, ...person }
    const { studio } = createTestStudio({ as: 'host', entry })
    const { container } = render(
      <QueryClientProvider client={new QueryClient()}>
        <StudioContext value={studio}>
          <StudioBrandingPanel />
        </StudioContext>
      </QueryClientProvider>,
    )
    const panel = within(container)
    // `hidden: true` also finds buttons that are outside the accessibility tree, so this checks
    // whether a button exists and not whether its section is open.
    expect(!!panel.queryByRole('button', { name: 'Upload', hidden: true })).toBe(uploads)
    expect(!!panel.queryByRole('button', { name: 'Generate background', hidden: true })).toBe(draws)
  },
)

it('offers a kit as its host has just corrected it in the console', async () => {
  let name = 'Early'
  const sent = fakeApi({ '*': () => [{ id: 'kit', name }] })
  const { current, change } = brandingOf(createTestStudio({ as: 'host' }).studio)
  // Refetching on focus is off by default in this client, so the second request must come from
  // what the kit editor itself asks for.
  render(
    <QueryClientProvider
      client={new QueryClient({ defaultOptions: { queries: { refetchOnWindowFocus: false } } })}
    >
      <StudioBrandKitEditor
        canUpload
        roomId="r"
        branding={{ ...current.get(), brandKitId: 'kit' }}
        onChange={change}
      />
    </QueryClientProvider>,
  )
  await screen.findByText('Early')
  name = 'Late'
  // The event has to bubble from the document to the window, where the query library listens for
  // it.
  fireEvent(document, new Event('visibilitychange', { bubbles: true }))
  await waitFor(() => expect(sent.length).toBeGreaterThan(1))
  await screen.findByText('Late')
})
