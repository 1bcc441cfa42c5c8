/*
 * Runs row actions through the workspace and reports whether one is idle, pending or unconfirmed.
 */
import { useRef, useState } from 'react'
import type { SendHandlers, ContractWorkspace } from '../actions/ContractWorkspace'
import type { LibraryRow } from '../rows/libraryRows'
import type { RowAction } from '../rows/rowActions'
import type { LibraryLists } from '../state/useLibraryLists'

type Running = { at: 'idle' } | { at: 'pending'; action: RowAction } | { at: 'unconfirmed' }

/** Runs one action at a time for the list, its picker and its drawer together. */
export function useRowRunner(workspace: ContractWorkspace, lists: LibraryLists, handlers: SendHandlers) {
  const [running, setRunning] = useState<Running>({ at: 'idle' })
  // A ref changes at once, while state waits for the next render, so a second click in between
  // would slip past a check on state.
  const isTaken = useRef(false)

  async function runRowAction(action: RowAction, row: LibraryRow) {
    if (isTaken.current) return
    isTaken.current = true
    try {
      const work = workspace.run(action, row, lists, handlers)
      // Without a promise there is nothing to wait for, so pending is skipped.
      if (work) {
        setRunning({ at: 'pending', action })
        await work
      }
      setRunning({ at: 'idle' })
    } catch {
      // Reached by a rejected promise and by a throw in run itself.
      setRunning({ at: 'unconfirmed' })
    } finally {
      // Released on failure too, or no later action could start.
      isTaken.current = false
    }
  }

  return { running, runRowAction: (action: RowAction, row: LibraryRow) => void runRowAction(action, row) }
}
