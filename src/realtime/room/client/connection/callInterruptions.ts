/** Which meeting's sound a phone call interrupts right now, by whoever reported it. */
const interrupted = new Map<object, string | undefined>()

/** For the native voice engine: one token for each engine, and a last report of false when it goes away. */
export function setNativeCallInterrupted(owner: object, isInterrupted: boolean, meetingId?: string): void {
  if (isInterrupted) interrupted.set(owner, meetingId)
  else interrupted.delete(owner)
}

export function isCallInterrupted(meetingId: string): boolean {
  return [...interrupted.values()].includes(meetingId)
}
