import type { MediaAccess } from '../state/MediaAccess'

export type StudioScreenName =
  | 'refusal'
  | 'waiting-for-host'
  | 'leaving'
  | 'capture-trouble'
  | 'ended'
  | 'live'

export interface ScreenFacts {
  isRecorder: boolean
  access: MediaAccess['at']
  isJoined: boolean
  isMeetingNotStarted: boolean
  isLeaving: boolean
  /** The session has ended while this person was writing in an editor. */
  isWriting: boolean
  hasCaptureTrouble: boolean
  isEnded: boolean
  isForceDisconnected: boolean
  /** The engine's error, while its connection is lost. */
  lostMediaError: string | null
}

const PUT_OUT_OF_CHANNEL = 'You were disconnected from the room.'

/** Which screen the page shows; the first rule that fits wins. */
export function chooseScreen(facts: ScreenFacts): StudioScreenName {
  const { access, isEnded } = facts
  if (facts.isRecorder) return facts.hasCaptureTrouble ? 'capture-trouble' : 'live'
  if (facts.isWriting) return 'live'
  if (access === 'refused' && !facts.isJoined) return 'refusal'
  if ((facts.isMeetingNotStarted || access === 'not-started') && !isEnded) return 'waiting-for-host'
  if (facts.isLeaving) return 'leaving'
  if (facts.hasCaptureTrouble) return 'capture-trouble'
  return isEnded || facts.isForceDisconnected || facts.lostMediaError === PUT_OUT_OF_CHANNEL
    ? 'ended'
    : 'live'
}
