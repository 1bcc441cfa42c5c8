import { Breakouts } from '@/audience/breakouts/Breakouts'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'
import { watch } from '../state/watch'

/** This page's side of the breakout rooms. */
export const breakoutsOf = studioPart((studio) => new Breakouts(studio.room))

/** Keeps the page's media in the channel of the breakout room that the person is in or visits. */
export function followBreakoutRooms(studio: Studio, signal: AbortSignal): void {
  const breakouts = breakoutsOf(studio)
  breakouts.follow(signal)
  watch(
    breakouts.channel,
    (channel) => channel,
    (breakoutChannel) => studio.session.patch({ breakoutChannel }),
    signal,
  )
  // Somebody who is no longer host or co-host must leave the room they visit.
  watch(
    studio.role,
    ({ canManage }) => canManage,
    (canManage) => canManage || breakouts.handleLeaveBreakoutRoom(),
    signal,
  )
}
