/** What the language model is asked about one meeting. Everything that people said passes `promptLine`. */
import { type AnyRecord, textOf } from '@protocol/fields'
import { promptLine } from '@/lib/model/promptLines'
import type { MeetingNote } from '../meetingNote'

/**
 * Only the first 20 entries of a transcript are sent, so the sentiment of a longer meeting is
 * judged by its beginning.
 */
const SENTIMENT_LINES = 20
/**
 * Given to promptLine for one value at a time, not for a whole list. For a transcript line, the
 * value is the speaker's name and the words together.
 */
const LONGEST_ENTRY = 500
const STRING = { type: 'string' }
const NUMBER = { type: 'number' }
/**
 * These lower-case words are the ones that the result views look up and compare, so a change here
 * must be made there too.
 */
const LEVEL = { type: 'string', enum: ['high', 'medium', 'low'] }

const clean = (value: unknown) => promptLine(value, LONGEST_ENTRY)
/**
 * Cleans the entries first, then drops the empty ones, so no separators stand side by side. With
 * nothing left it gives the substitute, 'N/A' unless told otherwise. The default [] covers
 * undefined but not null; callers write summary?.key_points, which turns a null summary into
 * undefined.
 */
const joined = (entries: readonly unknown[] = [], separator = ', ', none = 'N/A') =>
  entries.map(clean).filter(Boolean).join(separator) || none
const fieldOf = (records: readonly AnyRecord[], field: string) => records.map((record) => record[field])

export const executiveSummaryRequest = (note: MeetingNote) => ({
  prompt: `Write a concise executive summary of this meeting.
Title: ${clean(note.title)}
Duration: ${note.duration_minutes} minutes
Key Points: ${joined(note.summary?.key_points)}
Action Items: ${joined(fieldOf(note.action_items, 'task'))}
Decisions: ${joined(fieldOf(note.decisions, 'decision'))}

Give an executive summary of two to three paragraphs that highlights the most important outcomes and next steps.`,
})

/**
 * A task 'Send quote' without owner or date becomes 'Send quote (Owner: TBD, Due: TBD)'. The text
 * contains a comma, which is why the email request joins these with semicolons.
 */
const assignment = ({ task, owner, due_date }: AnyRecord) =>
  `${textOf(task)} (Owner: ${textOf(owner) || 'TBD'}, Due: ${textOf(due_date) || 'TBD'})`

export const followUpEmailRequest = (note: MeetingNote) => ({
  prompt: `Draft a professional follow-up email for this meeting.
Title: ${clean(note.title)}
Participants: ${joined(fieldOf(note.participants, 'name'), ', ', 'Team')}
Action Items: ${joined(note.action_items.map(assignment), '; ')}
Decisions: ${joined(fieldOf(note.decisions, 'decision'), '; ')}
Key Points: ${joined(note.summary?.key_points, '; ')}

- Thank the attendees
- Summarize the key decisions
- List the action items with their owners
- Include next steps
Keep it concise and professional.`,
})

/**
 * The schema's property names are a contract: hasContent reads suggestions, and SuggestedTopics
 * reads title, description and priority.
 */
export const nextTopicsRequest = (note: MeetingNote) => ({
  prompt: `Based on this meeting, suggest topics for the next meeting.
Meeting Type: ${clean(note.meeting_type)}
Key Points: ${joined(note.summary?.key_points)}
Questions: ${joined(fieldOf(note.questions, 'question'))}
Risks/Blockers: ${joined(fieldOf(note.risks_blockers, 'description'))}
Opportunities: ${joined(note.opportunities)}

Suggest 4 to 5 specific, actionable topics or questions for the next meeting.`,
  response_json_schema: {
    type: 'object',
    properties: {
      suggestions: {
        type: 'array',
        items: { type: 'object', properties: { title: STRING, description: STRING, priority: LEVEL } },
      },
    },
  },
})

/**
 * Lines are cleaned one by one and joined with line breaks afterwards, so the breaks between
 * speakers do not pass through promptLine. The scores must be asked for from 0 to 1, because the
 * tiles multiply them by 100 to get a width.
 */
export const sentimentRequest = ({ transcript_entries: entries }: MeetingNote) => ({
  prompt: `Analyze the sentiment and engagement of this meeting transcript.
${joined(
  entries?.slice(0, SENTIMENT_LINES).map(({ speaker_name, text }) => `${speaker_name}: ${text}`),
  '\n',
)}

Provide:
1. The overall sentiment (positive/neutral/negative), with a score from 0 to 1
2. The engagement level (high/medium/low), with a score from 0 to 1
3. Key emotional moments
4. The participation distribution`,
  response_json_schema: {
    type: 'object',
    properties: {
      sentiment: { type: 'string', enum: ['positive', 'neutral', 'negative'] },
      engagement: LEVEL,
      sentimentScore: NUMBER,
      engagementScore: NUMBER,
      emotionalMoments: { type: 'array', items: STRING },
      participation: {
        type: 'object',
        properties: { balanced: { type: 'boolean' }, mostActive: STRING, notes: STRING },
      },
    },
  },
})
