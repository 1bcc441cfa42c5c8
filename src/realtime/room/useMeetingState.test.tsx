/*
 * Renders small components against a live room to check when `useMeetingState` draws them again
 * and what stays identical between draws. The first test puts a source straight into the context
 * and changes the client's store; the second goes through the provider and changes a prop. Both
 * record during render, in variables outside the components.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { createMeetingStateSource } from './client/MeetingStateValue'
import { RoomClient } from './client/RoomClient'
import { EMPTY_STAGE } from './client/state/RoomState'
import { MeetingStateContext } from './MeetingStateContext'
import { MeetingStateProvider } from './MeetingStateProvider'
import { useMeetingState } from './useMeetingState'

const BEN = { meetingId: '', participantId: 'ben', agoraUid: 7, participantName: 'Ben' }

it('draws only what has changed', () => {
  const client = new RoomClient(BEN)
  const source = createMeetingStateSource(client)
  const drawn = { laser: 0, hands: 0 }
  const Laser = () => {
    drawn.laser += 1
    return <p>{useMeetingState(({ laserPointerState }) => laserPointerState.x)}</p>
  }
  const Hands = () => {
    drawn.hands += 1
    // The selector returns a new object each time, so Hands stays at one draw only if the fields
    // are compared rather than the object.
    const { raisedHands } = useMeetingState((room) => ({
      raisedHands: room.raisedHands,
      lower: room.emitHandLower,
    }))
    return <p>{raisedHands.length} hands</p>
  }
  render(
    <MeetingStateContext value={source}>
      <Laser />
      <Hands />
    </MeetingStateContext>,
  )
  // Reads `stage` and `pointer`, which are declared below, so it must not be called before them.
  const move = (x: number) =>
    act(() => client.store.change('stages', () => ({ '': { ...stage, laserPointer: { ...pointer, x } } })))
  const stage = client.store.get().stages[''] ?? EMPTY_STAGE
  const pointer = stage.laserPointer
  move(0.25)
  move(0.5)
  expect(screen.getByText('0.5')).toBeDefined()
  // Laser draws once at first and once for each move, 1 + 2 = 3.
  expect(drawn).toEqual({ laser: 3, hands: 1 })
})

it('a name that changes reaches the screens, and the actions stay the same', () => {
  const seen: unknown[] = []
  const Name = () => {
    const { participantName, emitHandRaise } = useMeetingState()
    seen.push(emitHandRaise)
    return <p>{participantName}</p>
  }
  const { rerender } = render(
    <MeetingStateProvider {...BEN}>
      <Name />
    </MeetingStateProvider>,
  )
  rerender(
    <MeetingStateProvider {...BEN} participantName="Benjamin">
      <Name />
    </MeetingStateProvider>,
  )
  expect(screen.getByText('Benjamin')).toBeDefined()
  // The set holds one entry only if each draw got the same function.
  expect(new Set(seen).size).toBe(1)
})
