import { normalizeSessionTypeKey } from '@protocol/roles'
import { text, type Translate } from '@/lib/language/translate'
import type { StudioSession } from '../state/Studio'

const SESSION_TYPE_CAPTIONS: ReadonlyMap<string, string> = new Map([
  ['meeting', text('Meeting')],
  ['webinar', text('Webinar')],
  ['livestream', text('Live Stream')],
  ['live_stream', text('Live Stream')],
  ['stream', text('Live Stream')],
  ['event', text('Event')],
  ['auction', text('Auction')],
])

export const sessionTypeCaption = (sessionType: string): string =>
  SESSION_TYPE_CAPTIONS.get(normalizeSessionTypeKey(sessionType)) ?? text('Session')

/** The long text of the lobby's button, for those who cannot see its badge. */
export function waitingRoomToggleLabel(
  lobby: { waitingRoomEnabled: boolean; waitingRoomPendingCount: number },
  t: Translate,
) {
  const count = Number.isFinite(lobby.waitingRoomPendingCount) ? lobby.waitingRoomPendingCount : 0
  if (!lobby.waitingRoomEnabled)
    return t('Waiting room is off. Click to hold new guests in a lobby until admitted.')
  if (count === 1)
    return t('Waiting room is on, {count} guest waiting. Click to disable the lobby.', { count })
  return count > 1
    ? t('Waiting room is on, {count} guests waiting. Click to disable the lobby.', { count })
    : t('Waiting room is on. Click to disable the lobby.')
}

export interface WebinarFacts {
  isStream: boolean
  change: StudioSession['webinarChange']
  /** The room has not said yet whether the webinar runs. */
  isLaunchPending: boolean
  isStarted: boolean
  hasEnded: boolean
  hasWaitingRoom: boolean
}

interface WebinarButton {
  caption: string
  label: string
  tooltip?: string
  does: 'start' | 'admit' | 'end' | 'wait' | 'nothing'
}

/** What the webinar's button says and does; the first rule that fits wins. */
export function describeWebinarButton({
  isStream,
  change,
  isLaunchPending,
  isStarted,
  hasEnded,
  hasWaitingRoom,
}: WebinarFacts): WebinarButton {
  const waiting = (caption: string, label = caption) =>
    ({ caption, label, tooltip: caption, does: 'wait' }) as const
  if (change === 'ending') return waiting(isStream ? text('Ending stream…') : text('Ending webinar…'))
  if (hasEnded && !isStarted && change !== 'starting' && !isLaunchPending) {
    const tooltip = text(
      'Your attendees have left. To go live again, choose End Meeting for All, then schedule a new webinar.',
    )
    const ended = isStream ? text('Stream ended') : text('Webinar ended')
    return { caption: ended, label: ended, tooltip: isStream ? ended : tooltip, does: 'nothing' }
  }
  if (change === 'starting') return waiting(text('Starting…'), text('Starting webinar'))
  if (isLaunchPending) return waiting(text('Checking…'), text('Checking webinar status'))
  if (change === 'admitting') return waiting(text('Admitting…'), text('Admitting waiting attendees'))
  // Its viewers come in also where the room has a waiting room.
  if (isStarted && isStream) return { caption: text('End Stream'), label: text('End Stream'), does: 'end' }
  if (isStarted && hasWaitingRoom)
    return { caption: text('Admit All'), label: text('Admit waiting attendees'), does: 'admit' }
  if (isStarted) return { caption: text('Webinar Live'), label: text('Webinar is live'), does: 'end' }
  return {
    caption: text('Start Webinar'),
    label: text('Start webinar'),
    tooltip: text('Start Webinar'),
    does: 'start',
  }
}

interface RecordingFacts {
  cameraTrackDied?: boolean
  isRecovering?: boolean
  isRecording: boolean
  status?: 'starting' | 'paused' | 'stopping' | null
}

/** The word on the recording's mark. */
export function recordingStateWord({
  cameraTrackDied,
  isRecovering,
  isRecording,
  status,
}: RecordingFacts): string {
  if (cameraTrackDied) return text('CAM OFFLINE')
  if (isRecovering) return text('Recovering')
  if (!isRecording && status === 'stopping') return text('Stopping')
  if (status === 'starting') return text('Starting')
  return status === 'paused' ? text('Paused') : text('REC')
}

export interface AudioEngineEvidence {
  mode: string
  interrupted?: boolean
  failed?: boolean
  permissionPending?: boolean
  callInterrupted?: boolean
  systemMuted?: boolean
}

/** What the phone app's audio is doing, in a few words. */
export function phoneAudioLine(audio: AudioEngineEvidence): string {
  if (audio.mode === 'web-fallback') return text('Browser audio (fallback)')
  if (audio.failed) return text('Meeting audio disconnected')
  if (audio.permissionPending) return text('Check your phone for audio access')
  if (audio.callInterrupted) return text('Meeting audio paused by your phone')
  if (audio.systemMuted) return text('Unmute in your phone’s call controls')
  if (audio.interrupted) return text('Microphone paused')
  return audio.mode === 'native' ? text('Native audio') : text('Connecting native audio')
}
