import { createSignal } from '../live/Live'

const changed = createSignal()

/** Calls the listener whenever the API says that a room lies elsewhere now, so that its data has to be read again. */
export const subscribeRoomMoved = changed.subscribe

export function handleRoomMoved(): void {
  changed.emit()
}
