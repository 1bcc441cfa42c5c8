/*
 * Sorts the note blocks of a workspace by kind into the lists of a recap, and adds to-dos and
 * highlights. It depends on its arguments alone, so oxaSessions can run it again after a late
 * change, or on the part that one reader may see.
 */
import type { OxaRecap } from '@protocol/oxa/records'
import { type OxaBlockKind, oxaVoteCount, type OxaWorkspace } from '@protocol/oxa/workspace'

const MAX_HIGHLIGHTS = 5

/** "a", "a and b", "a, b and c". */
const inWords = (items: readonly string[]) => new Intl.ListFormat('en-GB').format(items)

/**
 * Leaves out zeros: one topic, two decisions and no action items give "1 topic and 2 decisions".
 */
function countsOf(counts: Record<string, number>): string {
  const named = Object.entries(counts).filter(([, count]) => count > 0)
  return inWords(named.map(([name, count]) => `${count} ${name}${count === 1 ? '' : 's'}`))
}

/**
 * There is no language model here, so the recap is made from the workspace. Null if it has neither
 * notes nor to-dos.
 */
export function writeRecap(roomName: string, { notes, todos, board, plan }: OxaWorkspace): OxaRecap | null {
  if (notes.blocks.length + todos.length === 0) return null
  // Blocks without a kind count as topics.
  const written = (wanted: OxaBlockKind) =>
    notes.blocks.filter(({ kind = 'topic' }) => kind === wanted).map(({ text }) => text)
  const [topics, decisions, openQuestions] = [written('topic'), written('decision'), written('question')]
  // Notes without votes are left out. The rest go first among the highlights, and topics fill the
  // remaining places.
  const favorites = board.notes
    .filter((note) => oxaVoteCount(note) > 0)
    .toSorted((one, other) => oxaVoteCount(other) - oxaVoteCount(one))
  const counts = countsOf({
    topic: topics.length,
    decision: decisions.length,
    'action item': todos.length,
    'open question': openQuestions.length,
  })
  return {
    title: plan.title || roomName,
    summary: written('summary').join('\n\n') || `The notes of this meeting hold ${counts}.`,
    decisions,
    actionItems: todos.map(({ id, text, owner, due, done }) => ({ id, text, owner, due, done })),
    openQuestions,
    highlights: [...favorites.map(({ text }) => text), ...topics].slice(0, MAX_HIGHLIGHTS),
  }
}
