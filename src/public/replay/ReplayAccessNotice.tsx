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
  isMeeting?: boolean
}

/** The sentence that tells visitors of an ended event about its replay. */
export function ReplayAccessNotice({
  webinarId,
  replayStatus,
  replayAccess,
  replayShareToken,
  replaySignupOpen,
  isMeeting = false,
}: ReplayAccessNoticeProps) {
  const t = useSessionNounTranslator(isMeeting)
  const isRegistered = useReplayAccessEmail(webinarId) !== ''
  return isRegistered
    ? t(registeredReplayNoticeText(replayStatus, replayAccess, replayShareToken))
    : t(replayNoticeText(replayStatus, replayAccess, replayShareToken, replaySignupOpen))
}
