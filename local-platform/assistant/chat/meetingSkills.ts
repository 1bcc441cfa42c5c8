import type { OxaActionItem } from '@protocol/oxa/records'
import { text } from '@/lib/language/text'
import { bullets, plain, type Skill } from './conversations'
import type { MeetingFacts } from './meetingFacts'

const section = (heading: string, lines: readonly string[]) =>
  lines.length > 0 ? `**${heading}**\n\n${bullets(lines.map(plain))}` : ''
const paragraphs = (...parts: string[]) => parts.filter(Boolean).join('\n\n')
const taskLine = ({ text: task, owner, due }: OxaActionItem) => [task, owner, due].filter(Boolean).join(' · ')
const openTasks = ({ actionItems }: MeetingFacts) => actionItems.filter(({ done }) => !done).map(taskLine)

const summarize = (meeting: MeetingFacts) =>
  paragraphs(
    plain(meeting.summary),
    section('Decisions', meeting.decisions),
    section('Next steps', openTasks(meeting)),
  )

function tabulateTasks({ actionItems }: MeetingFacts): string {
  const rows = actionItems.map(
    ({ text: task, owner, due, done }) =>
      `| ${plain(task)}${done ? ' ✓' : ''} | ${plain(owner || '–')} | ${plain(due || '–')} |`,
  )
  return rows.length > 0 ? ['| Action item | Owner | Due |', '|---|---|---|', ...rows].join('\n') : ''
}

/** A skill that answers from a meeting's notes; `write` gives nothing when they hold no answer. */
const fromNotes = (words: RegExp, write: (meeting: MeetingFacts, asker: string) => string): Skill => ({
  words,
  answer: ({ meeting, caller }) =>
    meeting
      ? {
          text:
            write(meeting, caller.user.name) ||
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
  fromNotes(/\be-?mail\b/i, (meeting, asker) => {
    const body = summarize(meeting)
    const subject = `**Subject:** Follow-up: ${plain(meeting.title)}`
    return (
      body && paragraphs(subject, 'Hi everyone,', 'Thank you for joining.', body, `Best,  \n${plain(asker)}`)
    )
  }),
  fromNotes(/\bdecid|\bdecision/i, ({ decisions }) => bullets(decisions.map(plain))),
  fromNotes(/\baction items?\b|\bto-?dos?\b/i, tabulateTasks),
  fromNotes(/\bnext time\b|\bopen questions?\b/i, (meeting) =>
    paragraphs(section('Still open', meeting.openQuestions), section('To check on', openTasks(meeting))),
  ),
  fromNotes(/\bhow did\b.*\bgo\b/i, ({ summary, decisions, actionItems, openQuestions }) => {
    const done = actionItems.filter((item) => item.done).length
    const figures = [
      `Decisions made: ${decisions.length}`,
      `Action items: ${actionItems.length}, ${done} done`,
      `Questions left open: ${openQuestions.length}`,
    ]
    return summary && paragraphs(plain(summary), bullets(figures))
  }),
  fromNotes(/\bsummar|\brecap\b/i, summarize),
]
