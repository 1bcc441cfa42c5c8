/*
 * Ties every workspace view to one icon; the Record type rejects a view that has none.
 */
import { ChartGantt, ListChecks, type LucideIcon, NotebookPen, StickyNote, Workflow } from 'lucide-react'
import type { OxaWorkspaceView } from '@protocol/oxa/workspace'

export const OXA_VIEW_ICONS: Record<OxaWorkspaceView, LucideIcon> = {
  board: StickyNote,
  notes: NotebookPen,
  todos: ListChecks,
  diagram: Workflow,
  plan: ChartGantt,
}
