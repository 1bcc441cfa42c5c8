import { EMPTY_OXA_WORKSPACE, type OxaWorkspace } from '@protocol/oxa/workspace'
import { idTimeOf } from '../ground/storage/ids'
import type { Absence } from '../live/people/absences'
import type { Talk } from '../live/people/talks'

type Item = { id: string }

/** What a workspace holds of some talks of a meeting. */
export function pickOfTalks(
  workspace: OxaWorkspace,
  talks: readonly Talk[],
  isWanted: (talk: Talk) => boolean,
): OxaWorkspace {
  const wanted = new Set(talks.filter(isWanted))
  if (wanted.size === talks.length) return workspace
  return pickItems(workspace, ({ id }) => {
    const talk = talks.findLast(({ firstId = '' }) => firstId <= id)
    return !talk || wanted.has(talk)
  })
}

/** Whether something may be from such a time: its id tells no more than the second. */
export function wasMadeWithin(absences: readonly Absence[], { id }: Item): boolean {
  const madeAt = idTimeOf(id)
  return absences.some(({ from, to }) => from < madeAt + 1000 && madeAt < to)
}

/** Some of what a workspace holds. A title shows with what stands under it. */
export function pickItems(workspace: OxaWorkspace, isPicked: (item: Item) => boolean): OxaWorkspace {
  const { board, notes, todos, diagrams, plan } = workspace
  const [stickyNotes, items] = [board.notes.filter(isPicked), plan.items.filter(isPicked)]
  const { title } = stickyNotes.length > 0 ? board : EMPTY_OXA_WORKSPACE.board
  return {
    ...workspace,
    board: { title, sections: board.sections.filter(isPicked), notes: stickyNotes },
    notes: { blocks: notes.blocks.filter(isPicked) },
    todos: todos.filter(isPicked),
    diagrams: diagrams.filter(isPicked),
    plan: { title: items.length > 0 ? plan.title : '', items },
  }
}
