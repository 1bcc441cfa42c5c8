/*
 * Works out what kind of meeting a recording holds, then adds insights of that kind to its stored
 * notes. A webinar-like event decides the type; otherwise words in the names do. The type then
 * selects a function in a table, which gets the notes and a search over the transcript's segments.
 * Everything is read on each call and nothing is stored.
 */
import { isWebinarLikeSessionType } from '@protocol/roles'
import { sessionsIn } from '../../../events/eventRecords'
import { typeOf } from '../../../events/schedule/readSessionChanges'
import type { Platform } from '../../../platform'
import type { Notes, StoredRecording } from '../recordingRecords'
import { wordsOf } from './recordingWords'

const MAX_ITEMS = 4

/**
 * The type of a meeting, by words in the name of the recording or its room. The first match is
 * used.
 */
const TYPES_BY_NAME = [
  ['podcast', /\b(podcast|episode)/i],
  ['sales', /\b(sales|demos?|prospect)\b/i],
  ['coaching', /\b(coach|mentor)/i],
  ['client_strategy', /\b(strateg|roadmap)/i],
  ['internal', /\b(team|stand-?up|sync|all[- ]hands|retro)/i],
] as const

/**
 * Patterns passed here must not have the `g` flag: `test` would then remember its position from
 * one segment to the next and miss matches.
 */
type Saying = (words: RegExp) => string[]

const tasksOf = ({ actionItems }: Notes) => actionItems.map(({ task, assignee }) => `${assignee}: ${task}`)

/**
 * The keys are the type names from the table above. A type without an entry, such as `internal`,
 * `webinar` or `other`, has undefined insights.
 */
const INSIGHTS: Record<string, ((saying: Saying, notes: Notes) => object) | undefined> = {
  sales: (saying, notes) => ({
    objections: saying(/\b(too expensive|not sure|concern|worried|competitor)/i),
    buying_signals: saying(/\b(sounds (good|great)|when can we|sign|trial|interested)\b/i),
    pain_points: saying(/\b(struggl|problem|frustrat|too (slow|long)|pain)/i),
    budget_mentioned: saying(/\bbudget\b|[$€£]\s?\d/i)[0],
    follow_up_email_draft:
      notes.actionItems.length > 0
        ? `Hi,\n\nThank you for your time today. Here is what happens next:\n\n${tasksOf(notes).join('\n')}\n\nBest regards`
        : undefined,
  }),
  coaching: (saying, notes) => ({
    wins: saying(/\b(managed to|proud|achieved|finished|won)\b/i),
    insights: saying(/\b(realis|realiz|learn|noticed)/i),
    homework: notes.summary.nextSteps,
    commitments: tasksOf(notes),
    emotional_tone_shifts: saying(/\bI (feel|felt)\b/i),
  }),
  podcast: (saying, { keyPoints, topics, summary }) => ({
    viral_quotes: keyPoints,
    suggested_titles: topics.slice(0, MAX_ITEMS).map((topic) => `Let's talk about ${topic.toLowerCase()}`),
    short_form_ideas: saying(/\?$/),
    episode_summary: summary.purpose,
  }),
}

/**
 * The data of a recording for the meeting notes page. There is no language model here: insights are
 * sentences from the transcript.
 */
export function showMeetingNotes(platform: Platform, recording: StoredRecording) {
  const { id, name, roomName, eventId, summaryStatus } = recording
  const event = eventId ? sessionsIn(platform).get(eventId) : null
  const isShow = event !== null && isWebinarLikeSessionType(typeOf(event))
  // With the name "Sales team sync", both the `sales` and `internal` patterns match, and `sales`
  // is used because it stands earlier. Without a match, the empty array lets the default `other`
  // apply.
  const [guess = 'other'] = TYPES_BY_NAME.find(([, words]) => words.test(`${name} ${roomName}`)) ?? []
  const meetingType = isShow ? 'webinar' : guess
  const { notes, segments } =
    summaryStatus === 'completed' ? wordsOf(platform, id) : { notes: null, segments: [] }
  // The page calls notes by this, and one room may hold many meetings.
  const title = { roomName: name }
  // Until the summary is completed, the page gets just the name and the type, and the transcript
  // isn't read.
  if (!notes) return { ...title, meetingType }
  // Tests and returns whole segments, in order of their start. If six match, the first four are
  // kept.
  const saying: Saying = (words) =>
    segments
      .map(({ text }) => text)
      .filter((text) => words.test(text))
      .slice(0, MAX_ITEMS)
  const { summary, keyPoints, actionItems, decisions } = notes
  return {
    ...title,
    meetingType,
    summary: summary.purpose,
    keyPoints,
    actionItems,
    decisions,
    scenarioInsights: { [meetingType]: INSIGHTS[meetingType]?.(saying, notes) },
  }
}
