import { EMPTY_OXA_WORKSPACE, type OxaWorkspace } from '@protocol/oxa/workspace'
import { isWithin, type Stay } from '../live/people/stays'

/**
 * What a workspace holds from the time in which somebody was there, as they have seen it: hosts go over it later, and write
 * more into it. A title shows with what stands under it.
 */
export function pickItems(workspace: OxaWorkspace, stays: readonly Stay[]): OxaWorkspace {
  const isPicked = ({ id, rewrittenId = id }: { id: string; rewrittenId?: string }) =>
    isWithin(stays, 'id', id) && isWithin(stays, 'id', rewrittenId)
  const { board, notes, todos, diagrams, plan } = workspace
  const [stickyNotes, items] = [board.notes.filter(isPicked), plan.items.filter(isPicked)]
  const { title } = stickyNotes.length > 0 ? board : EMPTY_OXA_WORKSPACE.board
  const isUsed = ({ id }: { id: string }) => stickyNotes.some(({ sectionId }) => sectionId === id)
  return {
    ...workspace,
    board: {
      title,
      sections: board.sections.filter((section) => isPicked(section) || isUsed(section)),
      notes: stickyNotes,
    },
    notes: { blocks: notes.blocks.filter(isPicked) },
    todos: todos.filter(isPicked),
    diagrams: diagrams.filter(isPicked),
    plan: { title: items.length > 0 ? plan.title : '', items },
  }
}
