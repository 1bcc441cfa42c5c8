import { translate, type Translate } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import {
  isLiveSessionStatus,
  liveSinceOf,
  scheduledSessionStart,
  scheduledSessionStatus,
  type SessionRecord,
} from './sessionRecord'

function distanceText(minutes: number, t: Translate): string {
  if (minutes < 90) return t('{count} min', { count: minutes })
  const hours = Math.round(minutes / 60)
  if (hours < 48) return t('{count} hours', { count: hours })
  const days = Math.round(minutes / 1440)
  return days < 14 ? t('{count} days', { count: days }) : t('{count} weeks', { count: Math.round(days / 7) })
}

/** "starts in 5 min", "was due 3 hours ago" and their siblings. */
export function sessionStartTimeLabel(
  start: Date | null,
  now = new Date(serverNow()),
  { isLive = false, t = translate }: { isLive?: boolean; t?: Translate } = {},
): string {
  if (!start) return t('Start time missing')
  const minutesAhead = (start.getTime() - now.getTime()) / 60_000
  if (isLive && minutesAhead > 0) return t('started early')
  if (Math.abs(minutesAhead) < 1) {
    if (isLive) return t('started just now')
    return minutesAhead < 0 ? t('was due just now') : t('starts now')
  }
  const time = distanceText(Math.ceil(Math.abs(minutesAhead)), t)
  if (minutesAhead > 0) return t('starts in {time}', { time })
  return isLive ? t('started {time} ago', { time }) : t('was due {time} ago', { time })
}

/** The same for a record. One that began early says so until its planned time, and counts from its true start then. */
export function sessionTimeLabel(session: SessionRecord, now: Date, t: Translate): string {
  const isLive = isLiveSessionStatus(scheduledSessionStatus(session))
  const start = scheduledSessionStart(session)
  const since = isLive ? liveSinceOf(session) : null
  const isAhead = !session.series_live_since && start && start > now
  // `now` moves once a minute, so the session may have started after it.
  const shown = since && !isAhead ? new Date(Math.min(+since, +now)) : start
  return sessionStartTimeLabel(shown, now, { isLive, t })
}
