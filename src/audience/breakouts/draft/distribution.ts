/** Somebody who can be sent to a room. */
export interface BreakoutCandidate {
  /** The person's media uid. */
  odId: string
  name: string
  role: string
  /** The category that a host gave them; empty without one. */
  tag: string
}

export type DistributionMode = 'random' | 'balanced' | 'role' | 'tag'

type People = readonly BreakoutCandidate[]

function groupsOf(pool: People, field: 'role' | 'tag'): BreakoutCandidate[][] {
  const keys = [...new Set(pool.map((person) => person[field]))]
  const numbers = keys.filter((key) => /^(0|[1-9]\d*)$/.test(key)).toSorted((one, other) => +one - +other)
  return [...new Set([...numbers, ...keys])].map((key) => pool.filter((person) => person[field] === key))
}

function orderOf(pool: People, mode: DistributionMode): People {
  if (mode === 'role' || mode === 'tag') return groupsOf(pool, mode).flat()
  const ranked =
    mode === 'balanced'
      ? groupsOf(pool, 'role').flatMap((group) => group.map((person, rank) => ({ person, rank })))
      : pool.map((person) => ({ person, rank: Math.random() }))
  return ranked.toSorted((one, other) => one.rank - other.rank).map(({ person }) => person)
}

/** Puts people in the order of the mode and deals them out like cards: one list for each room. */
export function distribute(pool: People, roomCount: number, mode: DistributionMode): People[] {
  const order = orderOf(pool, mode)
  return Array.from({ length: roomCount }, (_, room) =>
    order.filter((_person, index) => index % roomCount === room),
  )
}
