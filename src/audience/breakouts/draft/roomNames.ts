import { translate } from '@/lib/language/translate'

export const LONGEST_ROOM_NAME = 60

type Named = readonly { name: string }[]

const keyOf = (name: string) => name.trim().toLowerCase()

/** The first of `nameOf(from)`, `nameOf(from + 1)`… that no room bears. */
function firstFreeName(rooms: Named, from: number, nameOf: (count: number) => string): string {
  const taken = new Set(rooms.map(({ name }) => keyOf(name)))
  let count = from
  while (taken.has(keyOf(nameOf(count)))) count++
  return nameOf(count)
}

/** The rooms carry the language of the host who opens them. */
const numberedName = (count: number): string => translate('Room {count}', { count })

/** The name of a room that is added to these. */
export const nextRoomName = (rooms: Named): string => firstFreeName(rooms, rooms.length + 1, numberedName)

/** A typed name without stray spaces; an empty one is named after the room's place in the list. */
export const normalizeRoomName = (name: string, index: number): string =>
  name.replace(/\s+/g, ' ').trim().slice(0, LONGEST_ROOM_NAME) || numberedName(index + 1)

/** The name itself, or with a number after it when one of the other rooms bears it. */
export const uniqueRoomName = (name: string, others: Named): string =>
  firstFreeName(others, 1, (count) => (count === 1 ? name : `${name} ${count}`))

/** The first name that repeats an earlier one. */
export function repeatedRoomName(rooms: Named): string | undefined {
  const keys = rooms.map(({ name }) => keyOf(name))
  return rooms.find(({ name }, index) => keys.indexOf(keyOf(name)) < index)?.name
}
