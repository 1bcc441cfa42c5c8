/** The media uid under which the transcription agent sends what it hears. */
export const SPEECH_AGENT_UID = 999_001

/** How the captions of a room are doing. Pages pass on values that they do not know. */
export type CaptionHealthStatus = 'off' | 'recovering' | 'waiting' | 'live' | 'checking' | 'unavailable'

export interface CaptionHealthRecord {
  channelName: string
  sessionId: string
  status: CaptionHealthStatus
  /** Null while no agent runs. */
  agentId: string | null
}

/** A page's answer to "caption-health:observe". */
export interface CaptionAge extends Pick<CaptionHealthRecord, 'channelName' | 'sessionId'> {
  /** The time since its last caption; null when it has had none. */
  ageMs: number | null
}

/** A finished sentence of a meeting. Its times count from 1970. */
export type SpokenSegment = {
  /** The speaker's media uid, "|" and the sentence id. */
  id: string
  speakerUid: string
  participantId: string
  speaker: string
  text: string
  language: string | null
  startMs: number
  endMs: number
}

/** A sentence as far as it is known. Later words of the same `sentence` replace it. */
export interface RecognizedWords {
  sentence: string
  text: string
  isFinal: boolean
}

export interface CaptionRoomRequests {
  'caption-health:subscribe': {
    payload: { channelName: string; sessionId: string; enabled: boolean }
    answer: CaptionHealthRecord
  }
  /**
   * The local media network can't transcribe. Each page sends what its browser recognizes from its
   * own microphone.
   */
  'speech:recognized': { payload: RecognizedWords; answer: void }
}

export interface CaptionRoomNotices {
  'caption-health:status': CaptionHealthRecord
  /** Sent with an acknowledgement, which takes a `CaptionAge`. */
  'caption-health:observe': CaptionHealthRecord
}
