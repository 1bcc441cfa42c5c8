import { recordOf } from '@protocol/fields'
import type { PersonId } from '../people/recognise'
import type { Talk } from '../people/talks'
import { listUnsaved, markSaved } from './entries'
import { type KeptMessage, nobodyYet, type RoomState } from './roomState'

type ByPerson = keyof ReturnType<typeof nobodyYet>
const BY_PERSON = Object.keys(nobodyYet()) as ByPerson[]

/**
 * What grows with each person and each message. A session may have ten thousand of them, so only
 * what differs is stored, and something that has not changed is not even looked at.
 */
export type Growing = Pick<RoomState, ByPerson | 'admittedIds' | 'talks' | 'messages'>

export const nothingYet = (): Growing => ({
  ...nobodyYet(),
  admittedIds: [],
  talks: undefined,
  messages: [],
})

/** A part that is written, or deleted if its body is null. */
export type Change = [name: string, body: string | null]

/** The parts of one kind, each with what its name says after the kind. */
export type ReadParts = (kind: string) => readonly { key: string; value: unknown }[]

const MESSAGE = 'message'
const ADMITTED = 'admitted'
const TALK = 'talk'
const TALK_PERSON = 'talk-person'
const KINDS = new Set<string>([...BY_PERSON, MESSAGE, ADMITTED, TALK, TALK_PERSON])
export const isGrowing = (kind: string): boolean => KINDS.has(kind)

/** Lists mostly grow at their end. An item that has changed is another one. */
function changesOfList<Item>(
  before: readonly Item[],
  now: readonly Item[],
  nameOf: (item: Item) => string,
): Change[] {
  if (before === now) return []
  let same = 0
  while (same < before.length && before[same] === now[same]) same += 1
  const [left, come] = [before.slice(same), now.slice(same)]
  const [known, kept] = [new Set(left), new Set(come)]
  return [
    ...left.filter((one) => !kept.has(one)).map((one): Change => [nameOf(one), null]),
    ...come.filter((one) => !known.has(one)).map((one): Change => [nameOf(one), JSON.stringify(one)]),
  ]
}

/** A session forgets none of its talks. */
function changesOfTalks(before: readonly Talk[] = [], now: readonly Talk[] = []): Change[] {
  return now.flatMap((talk, index) => {
    const known = before[index]
    if (known === talk) return []
    const { people, ...facts } = talk
    const nameOf = (person: PersonId) => `${TALK_PERSON} ${JSON.stringify([index, person])}`
    return [
      [`${TALK} ${index}`, JSON.stringify(facts)],
      ...changesOfList(known?.people ?? [], people, nameOf),
    ]
  })
}

export const changesOfGrowing = (before: Growing, now: Growing): Change[] => [
  ...changesOfList(before.messages, now.messages, ({ serverTs }) => `${MESSAGE} ${serverTs}`),
  ...changesOfList(before.admittedIds, now.admittedIds, (id) => `${ADMITTED} ${JSON.stringify(id)}`),
  ...changesOfTalks(before.talks, now.talks),
  ...BY_PERSON.flatMap((name) =>
    listUnsaved(before[name], now[name]).map((key): Change => {
      const isThere = Object.hasOwn(now[name], key)
      return [`${name} ${JSON.stringify(key)}`, isThere ? JSON.stringify(now[name][key]) : null]
    }),
  ),
]

/** Takes all of it as saved. Returns a function that takes that back. */
export function markGrowingSaved(growing: Growing): () => void {
  const unmarks = BY_PERSON.map((name) => markSaved(growing[name]))
  return () => unmarks.forEach((unmark) => unmark())
}

function readTalks(parts: ReadParts): Talk[] | undefined {
  const people = new Map<string, PersonId[]>()
  for (const { key, value } of parts(TALK_PERSON)) {
    const [index] = JSON.parse(key) as [number, PersonId]
    const list = people.get(`${index}`) ?? []
    people.set(`${index}`, list)
    list.push(value as PersonId)
  }
  const talks = parts(TALK).map(({ key, value }) => ({
    ...(recordOf(value) as unknown as Talk),
    people: people.get(key) ?? [],
  }))
  return talks.length > 0 ? talks : undefined
}

export function readGrowing(parts: ReadParts): Growing {
  const people = BY_PERSON.map((name) => [
    name,
    Object.fromEntries(parts(name).map(({ key, value }) => [JSON.parse(key) as string, value])),
  ])
  const messages = parts(MESSAGE).map(({ value }) => value as KeptMessage)
  return {
    ...(Object.fromEntries(people) as Pick<RoomState, ByPerson>),
    admittedIds: parts(ADMITTED).map(({ value }) => value as string),
    talks: readTalks(parts),
    messages: messages.toSorted((one, other) => one.serverTs - other.serverTs),
  }
}
