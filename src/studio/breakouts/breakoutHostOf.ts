import { BreakoutHost } from '@/audience/breakouts/BreakoutHost'
import type { PeopleListRow } from '@/audience/people/roster/PeopleListRow'
import { studioPart } from '../state/studioPart'
import { breakoutsOf } from './breakoutsOf'

/** What this host does to the breakout rooms. */
export const breakoutHostOf = studioPart((studio) => new BreakoutHost(breakoutsOf(studio)))

/**
 * The people who can be moved to a breakout room. The host can't: hosts visit the rooms. People in
 * the Viewer can't either.
 */
export const breakoutCandidatesOf = (rows: readonly PeopleListRow[]) =>
  rows
    .filter(({ isLocal, isWebinarViewer, agoraUid }) => agoraUid && !isLocal && !isWebinarViewer)
    .map(({ agoraUid, name, role, category }) => ({ odId: agoraUid, name, role, tag: category ?? '' }))
