/** Answers for the four generators of a meeting note, made of the labeled lines of their prompts. */
import type { ModelRule } from '../services/integrations/answerModelRequest'
import { subjectsOf } from '../workspace/recordings/words/writeNotes'

const MAX_TOPICS = 5
const MAX_MOMENTS = 3
/**
 * Without the g flag, test keeps no position from one line to the next. The word boundaries stop
 * "disagree" from counting as "agree".
 */
const GLAD = /\b(great|good|love|thanks?|agreed?|won|excited|happy|perfect)\b/i
const TROUBLED = /\b(bad|problem|worried|concern|frustrat\w*|unfortunately|blocked|disagree|failed)\b/i

/** The entries of a labeled line. Entries are sentences, so only a comma after a sentence's end parts them. */
function entriesOf(prompt: string, label: string, separator = /(?<=[.!?]), /): string[] {
  // Takes the first line with this label; a prompt without one is treated as if it said "N/A".
  const line =
    prompt
      .split('\n')
      .find((one) => one.startsWith(`${label}: `))
      ?.slice(label.length + 2) ?? 'N/A'
  // By default "We agreed, mostly., Ana will call." gives two entries, because the first comma
  // follows no sentence end.
  return line === 'N/A' ? [] : line.split(separator)
}

/**
 * Drops empty strings, and the false that listed returns for no entries, so no heading stands
 * without its list.
 */
const paragraphs = (...parts: (string | false)[]) => parts.filter(Boolean).join('\n\n')
const listed = (heading: string, entries: string[]) =>
  entries.length > 0 && [heading, ...entries.map((entry) => `• ${entry}`)].join('\n')

function writeSummary(prompt: string): string {
  const [points, decisions] = [entriesOf(prompt, 'Key Points'), entriesOf(prompt, 'Decisions')]
  const body = paragraphs(
    points.join(' '),
    decisions.join(' '),
    listed('Next steps:', entriesOf(prompt, 'Action Items')),
  )
  return body || 'The notes of this meeting hold too little for a summary.'
}

/**
 * Decisions and action items are parted by semicolons here, unlike in writeSummary. The title is
 * split and joined with the same comma and space, so it comes out unchanged.
 */
const writeEmail = (prompt: string): string =>
  paragraphs(
    `Subject: Follow-up: ${entriesOf(prompt, 'Title').join(', ')}`,
    'Hi everyone,',
    'Thank you for joining.',
    listed('What we decided:', entriesOf(prompt, 'Decisions', /; /)),
    listed('Next steps:', entriesOf(prompt, 'Action Items', /; /)),
    'Best regards',
  )

function suggestTopics(prompt: string) {
  // The title ends with the last subject found in the description, or is the lead alone if there
  // is none.
  const from = (label: string, lead: string, priority: string) =>
    entriesOf(prompt, label).map((description) => ({
      title: [lead, ...subjectsOf(description).slice(-1)].join(': '),
      description,
      priority,
    }))
  const suggestions = [
    ...from('Risks/Blockers', 'Clear the blocker', 'high'),
    ...from('Questions', 'Answer the open question', 'high'),
    ...from('Opportunities', 'Explore', 'medium'),
    ...from('Key Points', 'Follow up', 'low'),
  ]
  // The order above decides what the cut drops: three blockers and four questions leave room for
  // two of the questions and nothing after them.
  return { suggestions: suggestions.slice(0, MAX_TOPICS) }
}

function sentimentOf(score: number) {
  if (score > 0.6) return 'positive'
  return score < 0.4 ? 'negative' : 'neutral'
}

/**
 * Lines by A, B, A and A change speaker twice in three steps, which is 0.67 and so "high". Exactly
 * 0.5 is "medium".
 */
function engagementOf(score: number) {
  if (score > 0.5) return 'high'
  return score > 0.25 ? 'medium' : 'low'
}

function analyzeSentiment(prompt: string) {
  // Only the text before the first blank line is read as the transcript.
  const [transcript = ''] = prompt.split('\n\n')
  const lines = transcript.split('\n').filter((line) => line.includes(': '))
  const speakers = lines.map((line) => line.slice(0, line.indexOf(': ')))
  const counts = new Map<string, number>()
  for (const name of speakers) counts.set(name, (counts.get(name) ?? 0) + 1)
  // A line with words of both kinds is in both lists, and can appear twice among the emotional
  // moments.
  const [glad, troubled] = [
    lines.filter((line) => GLAD.test(line)),
    lines.filter((line) => TROUBLED.test(line)),
  ]
  const sentimentScore = (glad.length + 1) / (glad.length + troubled.length + 2)
  // How often the speaker changes.
  const engagementScore =
    speakers.filter((name, index) => index > 0 && name !== speakers[index - 1]).length /
    Math.max(1, lines.length - 1)
  // Undefined without any lines, and then participation is, too. The sort is stable, so in a tie
  // whoever spoke first wins. Three of five lines still count as balanced.
  const [loudest] = [...counts].toSorted(([, one], [, other]) => other - one)
  return {
    sentiment: sentimentOf(sentimentScore),
    engagement: engagementOf(engagementScore),
    sentimentScore,
    engagementScore,
    emotionalMoments: [...troubled, ...glad].slice(0, MAX_MOMENTS),
    participation: loudest && {
      balanced: loudest[1] <= lines.length * 0.6,
      mostActive: loudest[0],
      notes: `${loudest[0]} spoke ${loudest[1]} of the first ${lines.length} lines.`,
    },
  }
}

/** The summary or the email that a prompt asks for; null for any other prompt. */
export function answerAboutMeetingNote(prompt: string): string | null {
  // Both prompts are known by their exact opening sentence, so a change of that wording must be
  // made here, too.
  if (prompt.startsWith('Write a concise executive summary of this meeting.')) return writeSummary(prompt)
  return prompt.startsWith('Draft a professional follow-up email for this meeting.')
    ? writeEmail(prompt)
    : null
}

export const MEETING_MODEL_RULES: readonly ModelRule[] = [
  {
    fields: ['suggestions'],
    // Searches the schema as text, so the quoted name is found at any depth.
    fits: (schema) => JSON.stringify(schema).includes('"priority"'),
    answer: ({ prompt }) => suggestTopics(prompt),
  },
  { fields: ['sentiment', 'engagement', 'participation'], answer: ({ prompt }) => analyzeSentiment(prompt) },
]
