import { DAY_MS } from '@protocol/durations'
import type { Platform } from '../platform'
import { addAccountMatters } from './chapters/accountMatters'
import { addAgreements } from './chapters/agreements'
import { addEvents } from './chapters/events'
import { addMeetings } from './chapters/meetings'
import { addSales } from './chapters/sales'
import { furnishWorkspace } from './chapters/workspace'
import { Story } from './Story'

const STORY_DAYS = 70

/**
 * Fills a new installation with ten weeks of a small pottery school. The clock is moved back to the
 * first day and then forward to today, so all dates are relative to today.
 */
export async function playSampleStory<Host extends { id: string }>(
  platform: Platform,
  openWorkspace: (ownerName: string) => Promise<Host>,
): Promise<Host> {
  const { clock } = platform
  const { aheadMs } = clock
  const nowMs = clock.now()
  clock.moveTo(aheadMs - STORY_DAYS * DAY_MS)
  try {
    const host = await openWorkspace('June Ashby')
    const story = new Story(platform, host.id, nowMs)
    await furnishWorkspace(story)
    await addMeetings(story)
    await addEvents(story)
    await addSales(story)
    await addAgreements(story)
    clock.moveTo(aheadMs)
    addAccountMatters(story)
    return host
  } finally {
    clock.moveTo(aheadMs)
  }
}
