/*
 * Turns the rows of the people list into titled sections. Rows pass the search and the filters,
 * are sorted once, and are then split by stage and role, so each section keeps the common order.
 * The key order of the title table is also the order in which the sections appear.
 */
import { text } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { ROLE_RANK } from '@/lib/studio/roles'
import type { PeopleListRow } from './PeopleListRow'

export type SectionKey = 'stage' | 'attendees' | 'viewers'

const SECTION_TITLES: Record<SectionKey, string> = {
  stage: text('Hosts and presenters'),
  attendees: text('Attendees'),
  viewers: text('Viewers'),
}

export const DEFAULT_EXPANDED_SECTIONS = Object.keys(SECTION_TITLES) as readonly SectionKey[]

/** What the list can be narrowed to. */
export const PEOPLE_FILTERS = {
  handRaised: { label: text('Hand raised'), holds: (row) => row.raisedHandParticipantId !== null },
  micOn: { label: text('Microphone on'), holds: (row) => !row.isMuted },
  cameraOn: { label: text('Camera on'), holds: (row) => row.isCameraOn },
} satisfies Record<string, { label: string; holds: (row: PeopleListRow) => boolean }>

export type PeopleFilter = keyof typeof PEOPLE_FILTERS

/**
 * No filter lets everybody through, since `every` is true for an empty list.
 */
export const DEFAULT_PEOPLE_FILTERS: readonly PeopleFilter[] = []

/**
 * The stage counts before the role: a viewer who is on stage lands in `stage`, not in `viewers`.
 */
function sectionOf({ isOnStage, role }: PeopleListRow): SectionKey {
  if (isOnStage) return 'stage'
  return role === 'viewer' ? 'viewers' : 'attendees'
}

/**
 * Numeric order puts "Guest 2" before "Guest 10".
 */
const names = new Intl.Collator(undefined, { numeric: true })
/**
 * Lower ranks come first; a role without a rank gets -1 and so precedes rank 0.
 */
const rankOf = ({ role }: PeopleListRow) => ROLE_RANK[role] ?? -1

/** Sorts only by what rarely changes: a row must not move away under the pointer. */
const byPlace = (one: PeopleListRow, other: PeopleListRow) =>
  Number(other.isLocal) - Number(one.isLocal) ||
  rankOf(one) - rankOf(other) ||
  names.compare(one.name, other.name)

/** The sections that hold anybody who fits the search and all filters. */
export function buildPeopleSections(
  rows: readonly PeopleListRow[],
  searchTerm: string,
  filters: readonly PeopleFilter[],
) {
  const shown = rows
    .filter((row) => matchesSearch(searchTerm, `${row.name} ${row.email}`))
    .filter((row) => filters.every((name) => PEOPLE_FILTERS[name].holds(row)))
    .toSorted(byPlace)
  return DEFAULT_EXPANDED_SECTIONS.map((key) => ({
    key,
    title: SECTION_TITLES[key],
    rows: shown.filter((row) => sectionOf(row) === key),
  })).filter((section) => section.rows.length > 0)
}
