/*
 * Checks that lists and menus which change under the pointer do not turn a second click into an
 * action on somebody else, and that a crowded waiting room can still be searched. The helpers put
 * `People` and `WaitingGuests` on live records and note the ids acted on. Handling a person takes
 * their row out at once, so the next person's button moves into first place, where `pressFirst`
 * clicks again.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { WaitingGuest } from '@protocol/room/waitingRoom'
import { DropdownMenu, DropdownMenuContent } from '@/components/ui/DropdownMenu'
import { TooltipProvider } from '@/components/ui/Tooltip'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { DEFAULT_SESSION } from '@/realtime/engine/session/defaultSession'
import { DISCONNECTED } from '@/realtime/room/client/MeetingStateValue'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { ParticipantMenu } from './panel/ParticipantMenu'
import { RaisedHandsList } from './panel/RaisedHandsList'
import { People } from './People'
import { WaitingGuestList } from './waiting/WaitingGuestList'
import { WaitingGuests, type WaitingRoomActions } from './waiting/WaitingGuests'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // Unmounts while the fake clock is still in place, so that a timer cleared on unmount is cleared
  // on the clock that set it.
  cleanup()
  vi.useRealTimers()
})

const NAMES = ['Ada', 'Ben', 'Cleo']

function openRoom() {
  // One name serves as both ids and as the shown name, so the ids noted in the tests read as
  // names.
  const participants = Object.fromEntries(
    NAMES.map((name) => [name, { participantId: name, agoraUid: name, name, displayName: name }]),
  )
  const raisedHands = NAMES.map((name, index) => ({
    participantId: name,
    agoraUid: name,
    raisedAt: index + 1,
  }))
  const room = createLiveRecord({
    ...DISCONNECTED.get(),
    snapshot: { ...EMPTY_SNAPSHOT, participants } as typeof EMPTY_SNAPSHOT,
    raisedHands,
  })
  const people = new People({
    room,
    media: createLive({ ...DEFAULT_SESSION, joined: true }),
    role: createLive({ role: 'owner' as const }),
  })
  return { room, people }
}

function waitingRoom(names = NAMES) {
  const { people } = openRoom()
  const denied: string[] = []
  const waitingParticipants = names.map((odId) => ({ odId, odName: odId, joinedAt: 1 }) as WaitingGuest)
  const store = createLiveRecord({ waitingParticipants, chatsByParticipant: {} })
  // Takes the guest out of the store before it resolves, so the list has already moved up when the
  // second click comes.
  const denyParticipant = async (id: string) => {
    denied.push(id)
    store.patch({ waitingParticipants: store.get().waitingParticipants.filter(({ odId }) => odId !== id) })
    return { ok: true }
  }
  // The cast hides that only these two members exist; a test that needs another has to add it
  // here.
  const guests = new WaitingGuests({ store, denyParticipant } as unknown as WaitingRoomActions)
  const list = <WaitingGuestList guests={guests} view={people.view} autoAdmitRegistered={false} />
  return { denied, people, list }
}

function raisedHands() {
  const { people } = openRoom()
  const lowered: string[] = []
  const listOf = (rows: ReturnType<typeof people.rows.get>) => (
    <RaisedHandsList
      raisedHands={rows}
      pendingActionIds={[]}
      onLowerHand={({ id }) => {
        lowered.push(id)
        view.set(view.get().filter((row) => row.id !== id))
      }}
      onClearAll={() => {}}
    />
  )
  // The callback in `listOf` uses this before its declaration, which works because it runs on a
  // click, after this line. Lowering changes this list only, not the room.
  const view = createLive(people.rows.get())
  return { lowered, view, listOf }
}

/**
 * Looks the button up anew at each press, so it hits whoever is first by then. The async `act`
 * lets the promises and renders set off by the click settle.
 */
const pressFirst = (name: string) =>
  act(async () => void fireEvent.click(screen.getAllByRole('button', { name })[0]!))

it('a double click turns away one waiting guest, and not the next one too', async () => {
  const { denied, list } = waitingRoom()
  render(<TooltipProvider>{list}</TooltipProvider>)
  await pressFirst('Deny')
  // Ada's row is gone, so this press lands on Ben's button and must not count.
  await pressFirst('Deny')
  expect(denied).toEqual(['Ada'])
  // After this much time a press counts again, and the next one turns Ben away.
  await act(() => vi.advanceTimersByTimeAsync(500))
  await pressFirst('Deny')
  expect(denied).toEqual(['Ada', 'Ben'])
})

it('however many people somebody sends to the waiting room, the host finds whom they expect', () => {
  // Inês comes last of 501, far behind the 40 rows shown at first, so only the search or the full
  // list brings her up.
  const { people, list } = waitingRoom([
    ...Array.from({ length: 500 }, (_, index) => `Fake ${index}`),
    'Inês',
  ])
  render(<TooltipProvider>{list}</TooltipProvider>)
  const names = () => screen.getAllByRole('listitem').map((row) => row.getAttribute('aria-label'))
  expect(names()).toHaveLength(40)
  // Typed without capital or accent, and it still has to find 'Inês'.
  act(() => people.view.patch({ searchTerm: 'ines' }))
  expect(names()).toEqual(['Inês'])
  act(() => people.view.patch({ searchTerm: '' }))
  fireEvent.click(screen.getByRole('button', { name: 'Show all 501' }))
  expect(names()).toHaveLength(501)
})

it('a double click lowers one hand', async () => {
  const { lowered, view, listOf } = raisedHands()
  const { rerender } = render(listOf(view.get()))
  // Renders again as soon as a hand is lowered, so Ben's button is the first one by the second
  // press.
  view.subscribe(() => rerender(listOf(view.get())))
  await pressFirst('Lower')
  await pressFirst('Lower')
  expect(lowered).toEqual(['Ada'])
})

it("a person's open menu does not move under the pointer when their hand goes down", () => {
  const { room, people } = openRoom()
  // Reads the row at each call, so the second render gets one without a raised hand.
  const menu = () => (
    <DropdownMenu open>
      <DropdownMenuContent>
        <ParticipantMenu row={people.rows.get()[0]!} people={people} handlers={{}} />
      </DropdownMenuContent>
    </DropdownMenu>
  )
  const { rerender } = render(menu())
  const entries = () => screen.getAllByRole('menuitem').map(({ textContent }) => textContent)
  const opened = entries()
  expect(opened).toContain('Lower hand')
  room.patch({ raisedHands: [] })
  rerender(menu())
  // Compares the whole list: 'Lower hand' has to stay in its place, or the entries below it would
  // slide under the pointer.
  expect(entries()).toEqual(opened)
})
