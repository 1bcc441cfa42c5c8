/*
 * Compares each new version of a workspace with the one before and offers what was added as a
 * short-lived value. The hook keeps the last version in a ref, passes both to the diff, stores the
 * result as state and also hands it to the caller's callback. A second effect clears the state
 * after `OXA_PULSE_MS`.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { OxaBoardNote, OxaTodo, OxaWorkspace } from '@protocol/oxa/workspace'

const OXA_PULSE_PREVIEW_LIMIT = 3
const OXA_PULSE_MS = 3_200

/** What has just been added to a workspace. */
export type OxaWorkspacePulse =
  | { view: 'board'; notes: OxaBoardNote[]; more: number }
  | { view: 'todos'; todos: OxaTodo[]; more: number }
  | { view: 'diagram'; title: string }
  | { view: 'plan'; title: string; count: number }
  | { view: 'notes'; text: string }

/** The entries that are new, or whose `updatedAt` has moved. */
function freshEntries<Entry extends { id: string; updatedAt?: number }>(
  before: readonly Entry[],
  after: readonly Entry[],
): Entry[] {
  const known = new Map(before.map(({ id, updatedAt }) => [id, updatedAt]))
  // The `has` check is needed for entries without `updatedAt`: a new one would otherwise compare
  // undefined with undefined and pass for known.
  return after.filter(({ id, updatedAt }) => !known.has(id) || known.get(id) !== updatedAt)
}

/**
 * With five fresh entries the last three are previewed and this gives 2; with three or fewer it
 * gives 0.
 */
const beyondPreview = (list: unknown[]) => Math.max(0, list.length - OXA_PULSE_PREVIEW_LIMIT)

/** The first addition between two versions of a workspace. Removals and votes don't count. */
export function diffOxaWorkspace(previous: OxaWorkspace, next: OxaWorkspace): OxaWorkspacePulse | null {
  const notes = freshEntries(previous.board.notes, next.board.notes)
  if (notes.length > 0)
    return { view: 'board', notes: notes.slice(-OXA_PULSE_PREVIEW_LIMIT), more: beyondPreview(notes) }
  const todos = freshEntries(previous.todos, next.todos)
  if (todos.length > 0)
    return { view: 'todos', todos: todos.slice(-OXA_PULSE_PREVIEW_LIMIT), more: beyondPreview(todos) }
  const [diagram] = freshEntries(previous.diagrams, next.diagrams)
  if (diagram) return { view: 'diagram', title: diagram.title ?? '' }
  const { title, items } = next.plan
  if (items.length > 0 && (title !== previous.plan.title || items.length !== previous.plan.items.length))
    return { view: 'plan', title, count: items.length }
  const [block] = freshEntries(previous.notes.blocks, next.notes.blocks)
  return block ? { view: 'notes', text: block.text } : null
}

/** The latest addition, for a few seconds. What changes while it is not enabled is never reported. */
export function useOxaWorkspacePulse(
  workspace: OxaWorkspace | null | undefined,
  enabled: boolean,
  onPulse?: (pulse: OxaWorkspacePulse) => void,
) {
  const report = useEffectEvent((change: OxaWorkspacePulse) => onPulse?.(change))
  const seen = useRef(workspace)
  const [pulse, setPulse] = useState<(OxaWorkspacePulse & { key: string }) | null>(null)

  useEffect(() => {
    const previous = seen.current
    // Stored before the guards below, so that changes made while disabled become the new baseline
    // and don't surface on enabling.
    seen.current = workspace
    if (!enabled || !previous || !workspace || previous === workspace) return
    const change = diffOxaWorkspace(previous, workspace)
    if (!change) return
    // The version in the key tells two successive additions to the same view apart.
    setPulse({ ...change, key: `${workspace.version}-${change.view}` })
    report(change)
  }, [workspace, enabled])

  useEffect(() => {
    if (!pulse) return undefined
    const timer = setTimeout(() => setPulse(null), OXA_PULSE_MS)
    // A newer pulse cancels the running timer and so gets its full time.
    return () => clearTimeout(timer)
  }, [pulse])

  return pulse
}
