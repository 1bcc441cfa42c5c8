import { MADE_BY_HAND, recordKind, type Stored } from '../../ground/storage/records'

/** What was measured of a video file. */
export interface MediaFacts {
  /** In seconds. */
  duration: number
  hasAudio: boolean
  width: number
  height: number
  fps: number
  videoBitrateKbps: number
  audioBitrateKbps: number
}

export interface ShareSettings {
  isPublic: boolean
  requiresAuth: boolean
  /** Whether viewers may save anything as a file: the video, its transcript, summary and chat. */
  allowDownload: boolean
  expiresAt: string | null
}

/** One that still lasts has no end. */
export interface Pause {
  from: number
  to?: number
  /** The video goes on a moment later than the words. */
  videoFrom?: number
}

/** One capture of a session, from a start to a stop. The captures of one session are the parts of a group. */
export interface Recording {
  name: string
  roomId: string
  roomName: string
  sessionId: string
  /** The scheduled session that was held, if any. */
  eventId: string | null
  /** Of a meeting's later guests: the accounts that were there. No other co-host of the event gets it. */
  viewerIds?: string[]
  /** Hosts among themselves: a webinar's rehearsal, the talk after it, or what came before an event. */
  isBackstage?: boolean
  /** A guest was there whom the hosts had seen before the event began: it may be the rest of their talk. */
  isOfEarlierGuest?: boolean
  /** Set where nothing was captured, and the record holds a meeting's words alone: to its host that is no recording. */
  recordingType?: 'transcript_only'
  /** The recorder's own name for the capture. */
  sid: string
  sessionGroupId: string
  /** When those came whom it shows first; 0 for the first of a session, absent in recordings from before. */
  companySince?: number
  /** Participant ids of the guests of a meeting who were there while it was captured. */
  guestIds?: string[]
  status: 'recording' | 'processing' | 'completed' | 'failed'
  startedAt: string
  /** When it was asked for: what is said from then on belongs to it, though the video begins later. */
  orderedAt?: string
  /** In milliseconds since 1970. The video has none of them in it, and neither has the transcript. */
  pauses?: readonly Pause[]
  stoppedAt?: string
  failureReason?: string
  /** Why a stretch of the session is missing from the video. */
  partialReason?: string
  /** The guarded file in the file store. Pages never learn its key. */
  file?: MediaFacts & { key: string; size: number }
  participants: { name: string }[]
  /** Participant ids of those who had left a clinic's room before: in one sitting, one patient follows the other. */
  leftBefore?: string[]
  folderId: string | null
  shareToken?: string
  share: ShareSettings
  viewCount: number
  /** "none": nobody has spoken yet. "disabled": nobody's words were taken down. */
  transcriptStatus: 'none' | 'disabled' | 'recording' | 'completed' | 'deleted'
  summaryStatus?: 'completed' | 'insufficient_speech'
}

export type StoredRecording = Stored<Recording>

export const RECORDINGS = recordKind<Recording>('recording', [
  ['ownerId', 'startedAt'],
  ['ownerId', 'status'],
  ['folderId', 'startedAt'],
  ['sessionGroupId', 'startedAt'],
  'sessionId',
  'eventId',
  'shareToken',
  'status',
])

export const NOT_SHARED: ShareSettings = {
  isPublic: false,
  requiresAuth: false,
  allowDownload: true,
  expiresAt: null,
}

/** One line of a transcript. Times count from the start of the video. */
export interface SpokenLine {
  startMs: number
  endMs: number
  text: string
  speakerName: string
  speakerUid?: string
}

export interface RecordedMessage {
  id: string
  senderName: string
  text: string
  timestamp: string
  /** Hosts have written it among themselves, after or before their guest: no link shows it. */
  isOfHosts?: true
}

export interface Notes {
  summary: { purpose: string; nextSteps: string[] }
  keyPoints: string[]
  actionItems: { task: string; assignee: string }[]
  decisions: string[]
  topics: string[]
  openQuestions: string[]
}

/**
 * What was said and written in a recording. It is kept apart, so that lists of recordings stay light, and a recording
 * that runs or is long has several of these: `wordsOf` reads them together.
 */
export interface RecordingWords {
  recordingId: string
  segments: SpokenLine[]
  messages: RecordedMessage[]
  notes: Notes | null
}

export const RECORDING_WORDS = recordKind<RecordingWords>('recording-words', ['recordingId'])

export interface RecordingFolder {
  name: string
  color: string
}

/** Recordings and clips share these folders. */
export const RECORDING_FOLDERS = recordKind<RecordingFolder>('recording-folder', [], MADE_BY_HAND)

/** Who has opened a share link, by a digest of their browser's own id: each counts once. */
export const RECORDING_VIEWS = recordKind<{ recordingId: string; viewer: string }>('recording-view', [
  ['recordingId', 'viewer'],
])
