import { BreakoutHost } from '@/audience/breakouts/BreakoutHost'
import type { PeopleListRow } from '@/audience/people/roster/PeopleListRow'
import { studioPart } from '../state/studioPart'
import { breakoutsOf } from './breakoutsOf'

/** What this host does to the breakout rooms. */
export const breakoutHostOf = studioPart((studio) => new BreakoutHost(breakoutsOf(studio)))

/** The host stays in the main room and visits; those who only watch the broadcast have no seat to move. */
export const breakoutCandidatesOf = (rows: readonly PeopleListRow[]) =>
  rows
    .filter(({ isLocal, isWebinarViewer, agoraUid }) => agoraUid && !isLocal && !isWebinarViewer)
    .map(({ agoraUid, name, role, category }) => ({ odId: agoraUid, name, role, tag: category ?? '' }))
