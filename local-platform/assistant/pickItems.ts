import { EMPTY_OXA_WORKSPACE, type OxaWorkspace } from '@protocol/oxa/workspace'
import { isWithin, type Stay } from '../live/people/stays'

/** The id of an entry, or of its last change, tells when that was. */
type Check = (id: string) => boolean

/**
 * What a workspace holds from the time in which somebody was there, as they have seen it: hosts go over it later, and write
 * more into it.
 */
export const pickItems = (workspace: OxaWorkspace, stays: readonly Stay[]): OxaWorkspace =>
  pickFrom(workspace, (id) => isWithin(stays, 'id', id))

/** What was written at certain times, and not changed at others. A title shows with what stands under it. */
export function pickFrom(workspace: OxaWorkspace, isOfTime: Check): OxaWorkspace {
  const isPicked = ({ id, rewrittenId = id }: { id: string; rewrittenId?: string }) =>
    isOfTime(id) && isOfTime(rewrittenId)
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
