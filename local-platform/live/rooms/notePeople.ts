import type { CurrentVisit } from '../clinic/currentVisit'
import { companyIn } from '../people/companies'
import { personAt, type PersonId } from '../people/recognise'
import type { RoomAttendance } from '../people/stays'
import { type Entries, setEntry } from './entries'
import type { ReadParts } from './growingParts'
import type { RoomState } from './roomState'

type FormerVisit = CurrentVisit & { memberIds?: readonly string[]; lostIds?: readonly string[] }

/**
 * For a session that an earlier version has stored: it knew people by their pages, and talks by keys.
 * Each page counts as a person until they come back.
 */
export function notePeople(state: RoomState, parts: ReadParts) {
  const { attendance, owners, personKeys } = state
  // A participant id could have several owners, one after the other.
  const former = Object.entries(owners as Entries<PersonId | readonly { person: PersonId }[]>)
  for (const [id, owner] of former)
    if (typeof owner !== 'string') setEntry(owners, id, owner.at(-1)?.person ?? '')
  const isFromBefore = ([, { pages }]: [string, Partial<RoomAttendance>]) => !pages
  const cameAt = ([, { stays }]: [string, RoomAttendance]) => stays[0]?.from.at ?? 0
  const known = Object.entries(attendance)
    .filter(isFromBefore)
    .toSorted((one, other) => cameAt(one) - cameAt(other))
  for (const [id, one] of known) {
    const { otherIds = [], ...facts } = one as RoomAttendance & { otherIds?: readonly string[] }
    const [page = id] = id.split(' ')
    const pages = [...new Set([...otherIds.filter((other) => !attendance[other]), page])]
    const keys = new Set(pages.flatMap((each) => personKeys[each] ?? []))
    setEntry(attendance, id, { ...facts, pages, personKeys: [...keys] })
    for (const each of pages) setEntry(owners, each, id)
  }
  if (known.length === 0) return
  const listOf = (kind: string, talk: number) =>
    parts(kind).flatMap(({ key, value }) => ((JSON.parse(key) as [number])[0] === talk ? value : []))
  state.talks = state.talks?.map((talk, index) => {
    const [keys, names] = [listOf('talk-key', index), listOf('talk-name', index)]
    const isTheirs = ([, one]: [string, RoomAttendance]) =>
      !one.isHostOf &&
      one.personKeys.some((key) => keys.includes(key)) &&
      one.names.some((name) => names.includes(name))
    const people = Object.entries(attendance).filter(isTheirs)
    return { ...talk, people: people.map(([id]) => id) }
  })
  if (!state.currentVisit) return
  const { memberIds, lostIds: _, ...visit } = state.currentVisit as FormerVisit
  const peopleOf = (ids: readonly string[] = []) => ids.map((id) => personAt(state, id))
  state.currentVisit = { ...visit, people: peopleOf(memberIds) }
}

interface FormerName {
  /** Since when the session was called after the next guest, and how before. */
  namedForNext?: { name: string; nameBefore: string }
  /** The title of an event that has come while the guests of another one were there. */
  nextSessionName?: string
}

/** For a session that an earlier version has stored: it had one name for all who came one after the other. */
export function noteNames(state: RoomState & FormerName) {
  const { sessionName, namedForNext, nextSessionName, eventId } = state
  if (companyIn(state)?.name !== undefined) return
  const isOfEvent = nextSessionName === undefined
  const names = { name: namedForNext?.nameBefore ?? sessionName, eventId: isOfEvent ? eventId : null }
  state.talks = state.talks?.map((talk) => ({ ...talk, ...names }))
  state.currentVisit = state.currentVisit && { ...state.currentVisit, ...names }
  state.nextName = namedForNext?.name
  state.namedForNext = undefined
  state.nextSessionName = undefined
}
