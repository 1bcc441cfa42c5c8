/*
 * Turns AI notes of many shapes into one summary for the screen and the text file. Each field may
 * arrive as a real value, as JSON text or as plain lines, so small parsers first bring it to a
 * record or list, and word pickers then reduce the items to strings. Takeaways go through a
 * deeper, recursive extraction, since they vary the most. Data on the recording itself fills gaps
 * in the notes, but only while the notes count as ready.
 */
import { type AnyRecord, idText, isRecord, listOf, recordOf, textOf, parseJson } from '@protocol/fields'
import { utcDayOf } from '@protocol/utcDays'
import { firstFilledText } from '../record/playbackState'
import { HEADING_RULE } from '../transcript/transcriptFiles'

/**
 * Bounds the recursion through nested arrays, records and JSON inside strings; anything deeper
 * gives no items.
 */
const DEEPEST = 10
/** What a careless server leaves of a record that it turned into text. */
const JUNK = '[object Object]'
const TAKEAWAY_FIELDS = ['keyTakeaways', 'key_takeaways', 'keyPoints', 'key_points']
/**
 * The order is the priority: the first field that gives items wins and the rest are ignored. A
 * record with title "A" and text "B" gives only "B".
 */
const ITEM_FIELDS = [
  ...TAKEAWAY_FIELDS,
  ...'takeaways points items text point takeaway insight description details content summary value title label'.split(
    ' ',
  ),
]

/** A summary that came as a record, as its JSON text, or as plain text. */
function parseSummaryRecord(value: unknown): AnyRecord | null {
  if (!value) return null
  if (typeof value !== 'string') return recordOf(value)
  const parsed = parseJson(value)
  // Text that is no record becomes one with a single text field, which readSummary later shows as
  // the overview.
  return isRecord(parsed) ? parsed : { text: textOf(parsed) || value }
}

/** A list that came as one, as its JSON text, or as lines. */
function parseSummaryList(value: unknown): readonly unknown[] {
  if (typeof value !== 'string') return listOf(value)
  const parsed = parseJson(value)
  // Only text that fails to parse is split into lines. Bullet marks stay on, unlike in
  // extractFromLines.
  return parsed === undefined ? value.split('\n').filter((line) => line.trim()) : listOf(parsed)
}

/**
 * Gives the items of the first value that has some; lists from several values are never merged.
 */
function firstExtraction(values: readonly unknown[], depth = 0): string[] {
  for (const value of values) {
    const items = extractSummaryList(value, depth)
    if (items.length > 0) return items
  }
  return []
}

/** The items of a text that looks like JSON; null when it is better read as plain text. */
function extractFromJson(source: string, depth: number): string[] | null {
  // Collects quoted values after a colon by pattern, so that words can be found even in JSON that
  // is cut off or broken.
  const quoted = Array.from(source.matchAll(/:\s*["']([^"']+)/g), ([, content = '']) => content.trim())
  const holdsWords = quoted.some((content) => content && content !== JUNK)
  // Single quotes are swapped only when the text has no double quote or backslash, as the swap
  // could otherwise break strings that are already well formed.
  const hasOnlySingleQuotes = /^[[{][^"\\]*$/.test(source)
  const parsed = parseJson(hasOnlySingleQuotes ? source.replaceAll("'", '"') : source)
  // Broken text that starts like a record and holds no words is dropped. Other broken text returns
  // null and is read as lines, which is how "[object Object],[object Object]" ends up empty.
  if (parsed === undefined) return /^\{\s*["']/.test(source) && !holdsWords ? [] : null
  const items = extractSummaryList(parsed, depth + 1)
  // Words that sit under unknown fields would be lost, so null makes the caller keep the raw text
  // instead.
  return items.length > 0 || !holdsWords ? items : null
}

function extractFromLines(source: string, depth: number): string[] {
  const withoutJunk = (line: string) =>
    line
      .split(',')
      .filter((piece) => piece.trim() !== JUNK)
      .join(',')
      .trim()
  const lines = source.split(/\r?\n/).map(withoutJunk).filter(Boolean)
  // Only a top-level text is a list with one item per line. Deeper down, the text is already one
  // item of something, so its lines stay together: "First\nstill first" in an array gives one
  // entry.
  if (depth === 0) return lines.map((line) => line.replace(/^([-*•]|\d+[.)])\s+/, ''))
  return lines.length > 0 ? [lines.join('\n')] : []
}

/** Clean sentences from lists, records, JSON texts and bullet lists, however they are nested. */
export function extractSummaryList(value: unknown, depth = 0): string[] {
  if (depth > DEEPEST) return []
  if (Array.isArray(value)) return value.flatMap((item) => extractSummaryList(item, depth + 1))
  if (isRecord(value))
    return firstExtraction(
      ITEM_FIELDS.map((field) => value[field]),
      depth + 1,
    )
  const source = textOf(value).trim()
  return (/^[[{"]/.test(source) ? extractFromJson(source, depth) : null) ?? extractFromLines(source, depth)
}

interface ActionItem {
  task: string
  assignee: string
  context: string
}

/** A recording's AI notes, ready to be shown. */
export interface Summary {
  hasSummary: boolean
  overview: string
  takeaways: string[]
  topics: string[]
  nextSteps: string[]
  actionItems: ActionItem[]
  decisions: string[]
  questions: string[]
}

/**
 * A record with none of the wanted fields is shown as its JSON rather than dropped.
 */
const wordsOf = (item: unknown, ...fields: string[]) =>
  isRecord(item) ? firstFilledText(item, ...fields) || JSON.stringify(item) : idText(item)

const sentencesOf = (list: unknown, ...fields: string[]) =>
  parseSummaryList(list)
    .map((item) => wordsOf(item, ...fields))
    .filter(Boolean)

/** The notes of a recording, with what older recordings hold themselves. Null when there is nothing to show. */
export function readSummary(
  notes: AnyRecord | null | undefined,
  recording: AnyRecord | null | undefined,
): Summary | null {
  const own = notes ?? {}
  // Missing availability counts as ready, as older notes may lack it. Any other value empties the
  // fallback below, so an old summary is not shown as if it were the current one.
  const isReady = !own.availability || own.availability === 'ready'
  const older = (isReady && recording) || {}
  const summary = parseSummaryRecord(own.summary || older.meetingSummary || older.aisummary)
  const topicsOf = (list: unknown) => sentencesOf(list, 'name', 'topic', 'text')
  // Topics inside the summary win over those beside it; the two lists are not joined.
  const [ownTopics, notedTopics] = [topicsOf(summary?.topics), topicsOf(own.topics)]
  // The three sources are joined in this order and duplicates stay. Open questions have no
  // fallback on the recording.
  const questions = [
    own.yourQuestions || older.yourQuestions,
    own.theirQuestions || older.theirQuestions,
    own.openQuestions,
  ]
  const lists = {
    takeaways: firstExtraction(
      [summary, own].flatMap((source) => TAKEAWAY_FIELDS.map((field) => source?.[field])),
    ),
    topics: ownTopics.length > 0 ? ownTopics : notedTopics,
    nextSteps: sentencesOf(summary?.nextSteps, 'step', 'text', 'task', 'description'),
    actionItems: parseSummaryList(
      own.actionItems || own.assignments || older.assignments || older.actionitems,
    ).map((item) => ({
      task: wordsOf(item, 'task', 'text'),
      assignee: textOf(recordOf(item).assignee),
      context: textOf(recordOf(item).context),
    })),
    decisions: sentencesOf(own.decisions || older.keydecisions, 'text', 'decision'),
    questions: questions.flatMap((list) => sentencesOf(list, 'question', 'text')),
  }
  // One filled list is enough for a result, even without a summary text. This must run before the
  // flag and the overview are added, as it expects nothing but lists.
  if (!summary && Object.values(lists).every((list) => list.length === 0)) return null
  return {
    ...lists,
    hasSummary: summary !== null,
    overview: firstFilledText(summary ?? {}, 'purpose', 'text'),
  }
}

/** The summary as a plain-text file. */
export function buildSummaryText(summary: Summary): string {
  const numbered = (items: readonly string[]) =>
    items.map((item, index) => `${index + 1}. ${item}`).join('\n')
  // The context goes on its own line, indented by three spaces to sit under the text after "1. ".
  const actions = summary.actionItems.map(
    ({ task, assignee, context }) =>
      `${task}${assignee && ` (${assignee})`}${context && `\n   Context: ${context}`}`,
  )
  // An empty body returns an empty string, so the heading goes too. The gap adds a blank line
  // between sections; the last section passes none.
  const section = (heading: string, body: string, gap = '\n') =>
    body && `${heading}\n${HEADING_RULE}\n${body}\n${gap}`
  return [
    `AI Summary - ${utcDayOf()}\n${HEADING_RULE}\n\n`,
    section('EXECUTIVE SUMMARY', summary.overview),
    section('KEY TAKEAWAYS', numbered(summary.takeaways)),
    section('TOPICS DISCUSSED', numbered(summary.topics)),
    section('NEXT STEPS', numbered(summary.nextSteps)),
    section('ACTION ITEMS', numbered(actions)),
    section('KEY DECISIONS', numbered(summary.decisions)),
    section('QUESTIONS RAISED', numbered(summary.questions), ''),
  ].join('')
}
