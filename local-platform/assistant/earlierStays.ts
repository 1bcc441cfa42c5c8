import type { PersonKey } from '../live/people/personKey'
import { type Moment, momentAt, type Stay } from '../live/people/stays'

interface Span {
  from: number
  to: number
}

/** What earlier versions stored instead of stays, to know who was there when. */
export interface EarlierTimes {
  /**
   * The conversations of a meeting with one guest after another. Without `personKeys`, it was for
   * everybody who came.
   */
  talks?: readonly { since: number; firstId?: string; personKeys: readonly PersonKey[] }[]
  parts?: Readonly<Record<string, { from?: Moment; until?: Moment; missed?: readonly Span[] } | undefined>>
}

const without = (stays: readonly Stay[], { from, to }: Span): Stay[] =>
  stays.flatMap((stay) => {
    const [start, end] = [stay.from.at, stay.to?.at ?? Infinity]
    if (to <= start || end <= from) return [stay]
    return [
      ...(start < from ? [{ from: stay.from, to: momentAt(from - 1000) }] : []),
      ...(to < end ? [{ ...stay, from: momentAt(to + 1000) }] : []),
    ]
  })

/** When somebody was there. Null means the whole meeting. */
export function earlierStaysOf({ talks = [], parts }: EarlierTimes, userId: string): Stay[] | null {
  const { from, until, missed = [] } = parts?.[userId] ?? {}
  const wasIn = ({ personKeys }: { personKeys: readonly PersonKey[] }) =>
    personKeys.includes(`account:${userId}`)
  const isOfAll = !talks.some(wasIn)
  if (isOfAll && !from && !until && missed.length === 0) return null
  const start = (index: number): Moment | undefined => {
    const talk = talks[index]
    return talk && { id: talk.firstId ?? momentAt(talk.since).id, at: talk.since }
  }
  const whole: Stay = { from: from ?? { id: '', at: 0 }, ...(until && { to: until }) }
  const ofTalks = talks.flatMap((talk, index): Stay[] =>
    talk.personKeys.length === 0 || wasIn(talk)
      ? [{ from: start(index) ?? whole.from, to: start(index + 1) }]
      : [],
  )
  return missed.reduce(without, isOfAll ? [whole] : ofTalks)
}
