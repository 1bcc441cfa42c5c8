import { ASK_DOOR_EVENT } from '../../records/admission'

/**
 * Asks the room's door again whenever the room wants a new grant: quietly, for the person is inside
 * already. The answer keeps the grant, and the room client joins with it. Returns the function that
 * ends it.
 */
export function answerAskDoor(
  meetingId: string,
  askDoor: (signal: AbortSignal) => Promise<unknown>,
): () => void {
  const life = new AbortController()
  let isAsking = false
  const ask = (event: Event) => {
    const { detail } = event as CustomEvent<{ meetingId?: string } | null>
    if (isAsking || detail?.meetingId !== meetingId) return
    isAsking = true
    void askDoor(life.signal).finally(() => (isAsking = false))
  }
  window.addEventListener(ASK_DOOR_EVENT, ask)
  return () => {
    life.abort()
    window.removeEventListener(ASK_DOOR_EVENT, ask)
  }
}
