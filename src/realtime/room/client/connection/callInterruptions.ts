/** The meetings whose sound a phone call interrupts now, by the engine that reported it. */
const interrupted = new Map<object, string | undefined>()

/** For the phone's voice engine (`owner`), which must report false before it goes away. */
export function setNativeCallInterrupted(owner: object, isInterrupted: boolean, meetingId?: string): void {
  if (isInterrupted) interrupted.set(owner, meetingId)
  else interrupted.delete(owner)
}

export function isCallInterrupted(meetingId: string): boolean {
  return [...interrupted.values()].includes(meetingId)
}
