/*
 * Turns a meeting session into a recap mail and sends it. The readers at the top smooth out the
 * several shapes in which a session may hold its transcript, expiry and summary. The writer then
 * joins HTML fragments, drops the empty ones and returns the body that `sendRecapMail` posts.
 * Words from the session or the user pass through `escapeHtml` before they enter the HTML.
 */
import {
  type AnyRecord,
  firstField,
  isRecord,
  numberOf,
  numberOrNull,
  recordOf,
  textOf,
  parseJson,
  trimmedTextOf,
} from '@protocol/fields'
import type { KeyHeader } from '@/components/actions/useSendOnce'
import { requestJson } from '@/lib/api/requestJson'
import { text, translate } from '@/lib/language/translate'
import { escapeHtml } from '@/lib/safety/escapeHtml'
import { formatMinuteClock } from '@/lib/time/formats'
import { speakerOf } from '../../transcript/transcriptLines'

/**
 * The truncation notice below spells out the number 100, so the two have to change together.
 */
const MAX_LINES = 100
const HEADING = 'color:#6a1fbf'
/**
 * `pre-line` keeps the line breaks of a message or summary, which HTML would otherwise collapse
 * into spaces.
 */
const TEXT = 'color:#333;white-space:pre-line'
const BUTTON =
  'display:inline-block;background:#6a1fbf;color:#fff;text-decoration:none;padding:10px 24px;border-radius:8px'

/** A meeting as its recap sees it. */
export interface MeetingSession {
  recordingId?: string | null
  sessionId?: string
  shareToken?: string | null
  isPublic?: boolean
  access_type?: string
  expiresAt?: string | null
  shareSettings?: unknown
  /** A playable recording exists. */
  hasReplay?: boolean
  /** A text, a record, or a record's JSON text. */
  meetingSummary?: unknown
  transcriptSegments?: readonly AnyRecord[]
  transcript?: readonly AnyRecord[]
  participants?: readonly AnyRecord[]
  custom_session_name?: string
  roomId?: string
  startDate?: string
}

/**
 * An empty `transcriptSegments` still wins over `transcript`; the fallback is for null or
 * undefined.
 */
export const recapLinesOf = (session: MeetingSession): readonly AnyRecord[] =>
  session.transcriptSegments ?? session.transcript ?? []

export const recapExpiryOf = (session: MeetingSession): unknown =>
  session.expiresAt ?? recordOf(session.shareSettings).expiresAt

/** The words of a summary, however it is wrapped. */
export function recapSummaryOf(value: unknown): string {
  // Unwraps step by step, taking the first non-empty of the three fields. `{ summary:
  // '{"text":"Hi"}' }` leads to the JSON text, then to its record, then to "Hi".
  if (isRecord(value)) return recapSummaryOf(value.summary || value.purpose || value.text)
  // JSON that isn't a record is treated as plain words: the text "42" parses to a number, so "42"
  // itself is returned.
  const parsed = parseJson(textOf(value))
  return isRecord(parsed) ? recapSummaryOf(parsed) : trimmedTextOf(value)
}

/** The email addresses in a text, and the first entry that is meant as one but isn't. Names are left out. */
export function readRecipients(typed: string): { recipients: string[]; misspelled?: string } {
  // In "Ann, b@c" the first entry has no @ and is taken for a name, while "b@c" has no dot after
  // the @ and is reported as misspelled. The empty entry after a trailing comma is ignored.
  const entries = typed.split(/[\s,;]+/)
  const isAddress = (entry: string) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(entry)
  return {
    recipients: entries.filter(isAddress),
    misspelled: entries.find((entry) => entry.includes('@') && !isAddress(entry)),
  }
}

/** Milliseconds as "m:ss"; a text that is a time already stays. */
const formatRecapClock = (value: unknown): string =>
  /^\d+:\d\d(:\d\d)?$/.test(textOf(value)) ? textOf(value) : formatMinuteClock(numberOf(value) / 1000)

/**
 * Escapes the words but not `name` or `style`, so those two must stay constants from this code.
 */
const tag = (name: string, style: string, words: string) =>
  `<${name} style="${style}">${escapeHtml(words)}</${name}>`

function transcriptHtml(lines: readonly AnyRecord[]): string[] {
  const shown = lines.slice(0, MAX_LINES).map((line) => {
    // The start is taken from `startMs`, then from seconds, then from `timestamp`. 65 seconds
    // become 65000 ms and print as "1:05", while a `timestamp` that already reads "1:05" is kept.
    const seconds = numberOrNull(line.timestamp_seconds)
    const clock = formatRecapClock(
      line.startMs ?? (seconds === null ? firstField(line, 'timestamp') : seconds * 1000),
    )
    const said = `[${clock}] ${speakerOf(line) || translate('Speaker')}: ${textOf(line.text)}`
    return tag('p', 'color:#333;margin:0 0 8px;line-height:1.5', said)
  })
  const cut = tag(
    'p',
    'color:#666;font-size:12px',
    translate('Transcript truncated to the first 100 segments.'),
  )
  // Exactly 100 lines are shown without the notice; with 101, the first 100 are followed by it.
  // The empty text is filtered out by `writeRecapMail`.
  return [tag('h3', HEADING, translate('Meeting Transcript')), ...shown, lines.length > MAX_LINES ? cut : '']
}

/** What a recap holds; what is left empty is left out. */
export interface Recap {
  session: MeetingSession
  message: string
  summary: string
  lines: readonly AnyRecord[]
  link: string | null
  appName: string
}

interface RecapMail {
  to: string
  subject: string
  html: string
}

export function writeRecapMail(
  recipients: readonly string[],
  { session, message, summary, lines, link, appName }: Recap,
): RecapMail {
  const { custom_session_name, roomId, startDate: date } = session
  const title = translate('Meeting Recap: {name}', {
    name: custom_session_name || roomId || translate('Meeting'),
  })
  // The order here is the order in the mail. Parts without content are falsy and are removed
  // before joining.
  const body = [
    tag('h2', HEADING, title),
    date && tag('p', 'color:#666', translate('Date: {date}', { date })),
    message && tag('p', TEXT, message),
    summary && tag('h3', HEADING, translate('Executive Summary')) + tag('p', TEXT, summary),
    ...(lines.length > 0 ? transcriptHtml(lines) : []),
    link &&
      `<p><a href="${escapeHtml(link)}" style="${BUTTON}">${escapeHtml(translate('Watch Recording'))}</a></p>`,
    '<hr style="border:none;border-top:1px solid #eee;margin:24px 0">',
    tag('p', 'color:#999;font-size:12px', translate('Sent via {appName}', { appName })),
  ]
  // The subject is plain text, so the title goes in unescaped here, while `tag` escapes it for the
  // heading.
  return {
    to: recipients.join(','),
    subject: date ? `${title} - ${date}` : title,
    html: `<div style="font-family:Arial,sans-serif;max-width:600px;margin:0 auto">${body.filter(Boolean).join('')}</div>`,
  }
}

export const sendRecapMail = (body: RecapMail, headers: KeyHeader) =>
  requestJson('/integrations/send-email', {
    method: 'POST',
    body,
    headers,
    fallbackText: text('Email send failed ({status})'),
  })
