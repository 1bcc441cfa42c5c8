import { useSyncExternalStore } from 'react'
import { createSignal } from '../live/Live'

/** A strip of a live room's screen in which toasts may stand. */
export interface ToastLane {
  /** Pixels from the top of the window where the lane begins, and where it must end. */
  edge: number
  floor: number
  compact: boolean
}

/** Where toasts keep clear of a live room's own controls. */
export interface ToastPlacement {
  left: number
  width: number
  answers: ToastLane
  notes: ToastLane
}

const changed = createSignal()
let current: ToastPlacement | undefined

const isSameLane = (a: ToastLane, b: ToastLane): boolean =>
  a.edge === b.edge && a.floor === b.floor && a.compact === b.compact

function isSamePlacement(a: ToastPlacement | undefined, b: ToastPlacement | undefined): boolean {
  if (a === b) return true
  if (!a || !b) return false
  return (
    a.left === b.left &&
    a.width === b.width &&
    isSameLane(a.answers, b.answers) &&
    isSameLane(a.notes, b.notes)
  )
}

export const hasLaneRoom = (lane: ToastLane): boolean => lane.floor > lane.edge

export const getToastPlacement = (): ToastPlacement | undefined => current

/** Set by a room page while it is shown; without a placement, toasts use the whole window again. */
export function setToastPlacement(placement?: ToastPlacement | null): void {
  const next = placement ?? undefined
  if (isSamePlacement(current, next)) return
  current = next
  changed.emit()
}

export const subscribeToastPlacement = changed.subscribe

export const useToastPlacement = (): ToastPlacement | undefined =>
  useSyncExternalStore(subscribeToastPlacement, getToastPlacement, () => undefined)
