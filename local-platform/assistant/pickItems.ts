import { EMPTY_OXA_WORKSPACE, type OxaWorkspace } from '@protocol/oxa/workspace'
import { isWithin, type Stay } from '../live/people/stays'

/** Says whether an entry, or its last change, is from the right time. Ids contain that time. */
type Check = (id: string) => boolean

/**
 * The parts of a workspace from the time when somebody was there, as they saw them. Hosts may have
 * added or changed entries later.
 */
export const pickItems = (workspace: OxaWorkspace, stays: readonly Stay[]): OxaWorkspace =>
  pickFrom(workspace, (id) => isWithin(stays, 'id', id))

/**
 * Entries that were written at the right time and not changed at another. A title is included if an
 * entry below it is; the board's, which people change, only if it is from that time, too.
 */
export function pickFrom(workspace: OxaWorkspace, isOfTime: Check): OxaWorkspace {
  const isPicked = ({ id, rewrittenId = id }: { id: string; rewrittenId?: string }) =>
    isOfTime(id) && isOfTime(rewrittenId)
  const { board, notes, todos, diagrams, plan } = workspace
  const [stickyNotes, items] = [board.notes.filter(isPicked), plan.items.filter(isPicked)]
  const isTitleOfTime = !board.titledId || isOfTime(board.titledId)
  const { title } = stickyNotes.length > 0 && isTitleOfTime ? board : EMPTY_OXA_WORKSPACE.board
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
