import type { ContractDraft } from './contractDraft'

const MAX_UNDO_STEPS = 80

/** A draft with the states before it (oldest first) and those that were undone (next first). */
export interface ContractEditHistory {
  past: readonly ContractDraft[]
  present: ContractDraft
  future: readonly ContractDraft[]
}

/** Gets a copy of the draft, which it may change in place. */
export type DraftUpdate = (draft: ContractDraft) => ContractDraft

export type ContractEditAction =
  | { type: 'undo' | 'redo' }
  | { type: 'edit' | 'reset'; update: DraftUpdate }
  | { type: 'reset'; value: ContractDraft }

/** The editor's undo history. An action that changes nothing answers the same history. */
export function contractEditReducer(
  history: ContractEditHistory,
  action: ContractEditAction,
): ContractEditHistory {
  const { past, present, future } = history
  const stepTo = (next: ContractDraft, undone: readonly ContractDraft[]) => ({
    past: [...past, present].slice(-MAX_UNDO_STEPS),
    present: next,
    future: undone,
  })
  switch (action.type) {
    case 'undo': {
      const previous = past.at(-1)
      return previous ? { past: past.slice(0, -1), present: previous, future: [present, ...future] } : history
    }
    case 'redo':
      return future[0] ? stepTo(future[0], future.slice(1)) : history
    case 'reset': {
      const fresh = 'update' in action ? action.update(structuredClone(present)) : action.value
      return { past: [], present: fresh, future: [] }
    }
    case 'edit': {
      const next = action.update(structuredClone(present))
      return JSON.stringify(next) === JSON.stringify(present) ? history : stepTo(next, [])
    }
  }
}
