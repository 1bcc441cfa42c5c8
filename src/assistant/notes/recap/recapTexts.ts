import { type AnyRecord, idText } from '@protocol/fields'
import type { OxaActionItem, OxaSessionRecap } from '@protocol/oxa/records'
import type { Translate } from '@/lib/language/translate'
import { formatDateInTimeZone, formatTimeOfDay } from '@/lib/time/formats'

type Time = string | number | null | undefined

const msOf = (time: Time) => (time ? new Date(time).getTime() : NaN)

/** "Tue, Mar 4 · 2:30 PM", with the year when it is not this one; empty for an invalid time. */
export function formatRecapDate(time: Time): string {
  const ms = msOf(time)
  if (Number.isNaN(ms)) return ''
  const year = new Date(ms).getFullYear() === new Date().getFullYear() ? undefined : 'numeric'
  const day = formatDateInTimeZone(ms, undefined, { weekday: 'short', month: 'short', day: 'numeric', year })
  return `${day} · ${formatTimeOfDay(ms)}`
}

/** A meeting's length in whole minutes, at least 1; 0 when it has none. */
export function meetingMinutes(start: Time, end: Time): number {
  const lengthMs = msOf(end) - msOf(start)
  return lengthMs > 0 ? Math.max(1, Math.round(lengthMs / 60_000)) : 0
}

/** The session id on which a recording and the assistant's visit to the same meeting agree. */
export const recapSessionId = (record: AnyRecord): string =>
  idText(record.sessionIdSynthetic ? record.sessionIdSnapshot : record.sessionId)

/** The same key as `meetingKey` in recap digests. */
export const oxaRecapKey = (record: AnyRecord): string =>
  `${idText(record.meetingId)}:${recapSessionId(record)}`

/** The page with the full recap of one visit. */
export const recapPagePath = (oxaSessionId: string) => `/MeetingNotes?oxa=${encodeURIComponent(oxaSessionId)}`

export const pluralText = (t: Translate, count: number, one: string, many: string): string =>
  count === 1 ? t(one) : t(many, { count })

const actionItemLine = ({ text, owner, due, done }: OxaActionItem) =>
  [text, owner && `(${owner})`, due && `· ${due}`, done && '✓'].filter(Boolean).join(' ')

/** A recap as plain text, for the clipboard. */
export function oxaRecapText({ recap, roomName, startedAt }: OxaSessionRecap, t: Translate): string {
  const section = (title: string, entries: readonly string[] = []) =>
    entries.length > 0 && [title, ...entries.map((entry) => `• ${entry}`)].join('\n')
  return [
    [recap?.title || roomName, formatRecapDate(startedAt)].filter(Boolean).join('\n'),
    recap?.summary,
    section(t('Decisions'), recap?.decisions),
    section(t('Action items'), recap?.actionItems?.map(actionItemLine)),
    section(t('Open questions'), recap?.openQuestions),
    section(t('Highlights'), recap?.highlights),
  ]
    .filter(Boolean)
    .join('\n\n')
}
