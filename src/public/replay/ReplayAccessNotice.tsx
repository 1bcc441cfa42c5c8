import type { SessionNoun } from '../model/page/sessionNoun'
import { registeredReplayNoticeText, replayNoticeText } from '../model/replay/replayNotice'
import { useReplayAccessEmail } from './useReplayAccessEmail'
import { useSessionNounTranslator } from './useSessionNounTranslator'

export interface ReplayAccessNoticeProps {
  webinarId: string
  replayStatus?: string | null
  replayAccess?: string | null
  replayShareToken?: string | null
  /** False once only those who registered in time may watch. */
  replaySignupOpen?: boolean | null
  /** The last day of the replay has passed. */
  isReplayOver?: boolean
  noun?: SessionNoun
}

/** The sentence that tells visitors of an ended event about its replay. */
export function ReplayAccessNotice({
  webinarId,
  replayStatus,
  replayAccess,
  replayShareToken,
  replaySignupOpen,
  isReplayOver = false,
  noun = 'webinar',
}: ReplayAccessNoticeProps) {
  const t = useSessionNounTranslator(noun)
  const isRegistered = useReplayAccessEmail(webinarId) !== ''
  return isRegistered && !isReplayOver
    ? t(registeredReplayNoticeText(replayStatus, replayAccess, replayShareToken))
    : t(replayNoticeText(replayStatus, replayAccess, replayShareToken, replaySignupOpen))
}
