/*
 * Answers questions about one meeting by laying out parts of its `MeetingFacts` as markdown.
 * `fromNotes` turns each layout into a skill and handles the two gaps: no meeting, and notes that
 * hold no answer. The order of `MEETING_SKILLS` matters because the first match answers: "email
 * the decisions" gives an email, not the bare list.
 */
import type { OxaActionItem } from '@protocol/oxa/records'
import { text } from '@/lib/language/text'
import { bullets, plain, type Skill } from './conversations'
import type { MeetingFacts } from './meetingFacts'
import type { Writer } from './writer'

/**
 * Without lines this is an empty string, which `paragraphs` leaves out, so no heading stands
 * alone.
 */
const section = ({ say }: Writer, heading: string, lines: readonly string[]) =>
  lines.length > 0 ? `**${say(heading)}**\n\n${bullets(lines.map(plain))}` : ''
const paragraphs = (...parts: string[]) => parts.filter(Boolean).join('\n\n')
/**
 * Missing parts take their separator with them: a task without a due date reads "Send the offer ·
 * Ann".
 */
const taskLine = ({ text: task, owner, due }: OxaActionItem) => [task, owner, due].filter(Boolean).join(' · ')
const openTasks = ({ actionItems }: MeetingFacts) => actionItems.filter(({ done }) => !done).map(taskLine)

const summarize = (meeting: MeetingFacts, writer: Writer) =>
  paragraphs(
    plain(meeting.summary),
    section(writer, text('Decisions'), meeting.decisions),
    section(writer, text('Next steps'), openTasks(meeting)),
  )

/**
 * Finished tasks stay in the table with a check mark, unlike in `openTasks`. `plain` escapes
 * pipes, so a task's text can't split its cell. `say` removes the `{#task}` mark from the heading.
 */
function tabulateTasks({ actionItems }: MeetingFacts, { say }: Writer): string {
  const heads = [text('Action item'), text('Owner{#task}'), text('Due')]
  const rows = actionItems.map(
    ({ text: task, owner, due, done }) =>
      `| ${plain(task)}${done ? ' ✓' : ''} | ${plain(owner || '–')} | ${plain(due || '–')} |`,
  )
  return rows.length > 0
    ? [`| ${heads.map((head) => say(head)).join(' | ')} |`, '|---|---|---|', ...rows].join('\n')
    : ''
}

/** A skill that answers from a meeting's notes; `write` gives nothing when they hold no answer. */
const fromNotes = (
  words: RegExp,
  write: (meeting: MeetingFacts, writer: Writer, asker: string) => string,
): Skill => ({
  words,
  // An empty string from `write` falls through `||` to the sentence about missing notes.
  answer: ({ meeting, caller, writer }) =>
    meeting
      ? {
          text:
            write(meeting, writer, caller.user.name) ||
            text("I don't have anything about that in this meeting's notes."),
          steps: [{ text: text('Reading the notes of {name}'), vars: { name: meeting.title } }],
        }
      : {
          text: text(
            'Open a meeting in [Meeting Notes](/MeetingNotes) and ask me there, so I know which one you mean.',
          ),
        },
})

/** What she answers about one meeting. */
export const MEETING_SKILLS: readonly Skill[] = [
  fromNotes(/\be-?mail\b/i, (meeting, writer, asker) => {
    const { say } = writer
    const body = summarize(meeting, writer)
    const subject = say(text('**Subject:** Follow-up: {title}'), { title: plain(meeting.title) })
    const opening = [say(text('Hi everyone,')), say(text('Thank you for joining.'))]
    // Without any notes there is no email, not even the greeting. The two spaces before the line
    // break keep the name directly under the closing words in markdown.
    return body && paragraphs(subject, ...opening, body, `${say(text('Best,'))}  \n${plain(asker)}`)
  }),
  fromNotes(/\bdecid|\bdecision/i, ({ decisions }) => bullets(decisions.map(plain))),
  fromNotes(/\baction items?\b|\bto-?dos?\b/i, tabulateTasks),
  fromNotes(/\bnext time\b|\bopen questions?\b/i, (meeting, writer) =>
    paragraphs(
      section(writer, text('Still open'), meeting.openQuestions),
      section(writer, text('To check on'), openTasks(meeting)),
    ),
  ),
  fromNotes(/\bhow did\b.*\bgo\b/i, ({ summary, decisions, actionItems, openQuestions }, { say }) => {
    const done = actionItems.filter((item) => item.done).length
    const figures = [
      say(text('Decisions made: {count}'), { count: decisions.length }),
      say(text('Action items: {count}, {done} done'), { count: actionItems.length, done }),
      say(text('Questions left open: {count}'), { count: openQuestions.length }),
    ]
    // The figures need a summary beside them; without one, the whole answer counts as missing,
    // whatever the counts are.
    return summary && paragraphs(plain(summary), bullets(figures))
  }),
  fromNotes(/\bsummar|\brecap\b/i, summarize),
]
