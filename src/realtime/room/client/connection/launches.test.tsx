/*
 * Plays six joins through launchOf and noteLaunch, which share one remembered session, and checks
 * which session each join would launch.
 */
import { expect, it } from 'vitest'
import { forgetLaunchedSession } from '@/lib/rooms/launchedSession'
import type { RoomCore } from '../RoomCore'
import { launchOf, noteLaunch } from './launches'

const pageOf = (launchScheduledMeetingId: string | null) =>
  ({ inputs: { meetingId: 'demo', launchScheduledMeetingId } }) as RoomCore

it('has come for a session until the room has let it in, and again once it has come for another one', () => {
  // The fourth visit launches 'panel' again because 'next week' has replaced it in memory. The
  // null visit clears the memory, so the sixth launches too.
  const visits = ['panel', 'panel', 'next week', 'panel', null, 'panel']
  const launches = visits.map((id) => {
    const launch = launchOf(pageOf(id))
    noteLaunch(pageOf(id))
    return launch
  })
  expect(launches).toEqual(['panel', null, 'next week', 'panel', null, 'panel'])
  forgetLaunchedSession()
  expect(launchOf(pageOf('panel'))).toBe('panel')
})
