/*
 * Exercises the host's draft of rooms through its public methods and compares who sits where. A
 * new draft has two empty rooms, room-1 and room-2, which the tests rely on.
 */
import { expect, it } from 'vitest'
import { BreakoutDraft } from './BreakoutDraft'
import { nextRoomName } from './roomNames'

/**
 * Hosts and participants alternate, and the tags mix words, numbers and a blank, so each mode has
 * to give a different result.
 */
const PEOPLE = ['P1', 'H1', 'P2', 'H2', 'P3'].map((name, index) => ({
  odId: name,
  name,
  role: name.startsWith('H') ? 'host' : 'participant',
  tag: ['sales', '10', '2', '', 'sales'][index] ?? '',
}))

function startDraft() {
  const draft = new BreakoutDraft()
  draft.syncPeople(PEOPLE)
  // Gives one string per room and a last one for the unassigned, with names in seating order; an
  // empty place is an empty string.
  const seats = () => {
    const { rooms, unassigned } = draft.seating.get()
    const places = [...rooms.map(({ participants }) => participants), unassigned]
    return places.map((people) => people.map(({ name }) => name).join(' '))
  }
  return { draft, seats }
}

it.each([
  ['role', ['P1 P3 H2', 'P2 H1', '']],
  ['balanced', ['P1 P2 P3', 'H1 H2', '']],
  ['tag', ['P2 P1 H2', 'H1 P3', '']],
] as const)('distributes by %s', (mode, expected) => {
  // For tag, the expected seats match the order 2, 10, sales, sales, blank, dealt in turn to two
  // rooms: P2, P1 and H2 in the first, H1 and P3 in the second.
  const { draft, seats } = startDraft()
  draft.distribute(mode)
  expect(seats()).toEqual(expected)
})

it('keeps everybody who is present in exactly one place', () => {
  const { draft, seats } = startDraft()
  draft.assign('P1', 'room-1')
  draft.assign('P2', 'room-1')
  // Assigning P1 to the same room again must not move them behind P2.
  draft.assign('P1', 'room-1')
  draft.assign('H1', 'room-1')
  draft.assign('H1', 'room-2')
  expect(seats()).toEqual(['P1 P2', 'H1', 'H2 P3'])
  draft.syncPeople(PEOPLE.slice(1))
  draft.limitRooms(1)
  // The limit has already dropped room-2 and left H1 unassigned, so this would remove the last
  // room and is ignored.
  draft.removeRoom('room-1')
  expect(seats()).toEqual(['P2', 'H2 P3 H1'])
})

it('gives those who lost their connection their place again', () => {
  const { draft, seats } = startDraft()
  draft.assign('P1', 'room-1')
  draft.assign('H1', 'room-2')
  draft.syncPeople([])
  // P1 is still away here, and their place has to be remembered until the next call.
  draft.syncPeople(PEOPLE.slice(1))
  draft.syncPeople(PEOPLE)
  expect(seats()).toEqual(['P1', 'H1', 'P2 H2 P3'])
})

it('keeps the names of rooms apart', () => {
  // The number follows the highest one in use and does not fill the gap at 2.
  expect(nextRoomName([{ name: 'Room 1' }, { name: ' room 3' }])).toBe('Room 4')
  const { draft } = startDraft()
  const names = () => draft.toPlan()?.rooms.map(({ name }) => name)
  // This differs from Room 2 only in case, which still counts as a repeat, so there is no plan.
  draft.changeRoom('room-1', { name: 'ROOM 2' })
  expect(names()).toBeUndefined()
  draft.commitName('room-1')
  draft.changeRoom('room-2', { name: '  ' })
  expect(names()).toEqual(['ROOM 2 2', 'Room 2'])
})

it('gives a room without a timer of its own the minutes that its card shows', () => {
  const { draft } = startDraft()
  draft.settings.patch({ useIndividualTimers: true, timerMinutes: 10 })
  draft.changeRoom('room-2', { timerMinutes: 3 })
  expect(draft.toPlan()?.rooms.map(({ timerMinutes }) => timerMinutes)).toEqual([10, 3])
})
