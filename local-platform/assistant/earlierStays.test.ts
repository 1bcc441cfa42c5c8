/*
 * Checks how `earlierStaysOf` turns older records into the stays of one person, by testing which
 * of five entries fall within them. Each case is asked by entry id and by time, and both must
 * agree. An expected null means that no stays are returned at all, which differs from stays that
 * hold no entry.
 */
import { expect, it } from 'vitest'
import { isWithin } from '../live/people/stays'
import { type EarlierTimes, earlierStaysOf } from './earlierStays'

const SECOND = 1000
/**
 * The first eight hex digits are the seconds, padded so that ids sort by time as text: 20 seconds
 * gives `00000014`.
 */
const idAt = (at: number) => (at / SECOND).toString(16).padStart(8, '0') + '00000000000000aa'
const ANN = 'account:ann'
const moment = (at: number) => ({ id: idAt(at), at })

/** One entry was made every ten seconds. The test asks which of them Ann may see. */
const madeAt = [10, 20, 30, 40, 50].map((second) => second * SECOND)

it.each<[string, EarlierTimes, number[] | null]>([
  ['with others in one talk', { talks: [{ since: 0, personKeys: ['account:bob'] }] }, null],
  [
    'second of three talks',
    {
      talks: [
        { since: 0, personKeys: ['account:bob'] },
        { since: 15_000, firstId: idAt(15_000), personKeys: [ANN] },
        { since: 35_000, firstId: idAt(35_000), personKeys: ['account:cem'] },
      ],
    },
    [20, 30],
  ],
  ['until they left', { parts: { ann: { until: moment(25_000) } } }, [10, 20]],
  ['brought on stage', { parts: { ann: { from: moment(25_000) } } }, [30, 40, 50]],
  ['out for a while', { parts: { ann: { missed: [{ from: 15_000, to: 35_000 }] } } }, [10, 40, 50]],
])('reads from the records of earlier versions when people were there: %s', (_, times, seconds) => {
  const stays = earlierStaysOf(times, 'ann')
  const theirs = (isTheirs: (at: number) => boolean) => madeAt.filter(isTheirs).map((at) => at / SECOND)
  // `stays &&` passes null through, so `isWithin` is called only when there are stays.
  expect(stays && theirs((at) => isWithin(stays, 'id', idAt(at)))).toEqual(seconds)
  expect(stays && theirs((at) => isWithin(stays, 'at', at))).toEqual(seconds)
})
