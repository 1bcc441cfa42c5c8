import { MADE_BY_HAND, recordKind, type Stored } from '../../ground/storage/records'

/** The properties of a video file. */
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
  /** The owner has set or cleared the date. Before, the link of an event's recording ends with the event's replay. */
  isDateChosen?: boolean
}

/** One that still lasts has no end. */
export interface Pause {
  from: number
  to?: number
  /** When the video continues, which is slightly later than the transcript. */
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
  /**
   * For a meeting's later guests: the accounts that were there. Other co-hosts of the event don't
   * get the recording.
   */
  viewerIds?: string[]
  /** Hosts among themselves: a webinar's rehearsal, the talk after it, or what came before an event. */
  isBackstage?: boolean
  /** A guest was there from before the event: the recording may show the rest of their talk. */
  isOfEarlierGuest?: boolean
  /** Several hosts went on with their meeting while guests came one after the other: all are in it. */
  isOfSeveral?: boolean
  /**
   * Set if there is no video and the record only has a meeting's transcript. Hosts don't see this
   * as a recording.
   */
  recordingType?: 'transcript_only'
  /** The recorder's own name for the capture. */
  sid: string
  sessionGroupId: string
  /**
   * When the first people in the recording came. 0 for the first ones of a session. Missing in
   * earlier versions.
   */
  companySince?: number
  /** Participant ids of the guests of a meeting who were there while it was captured. */
  guestIds?: string[]
  status: 'recording' | 'processing' | 'completed' | 'failed'
  startedAt: string
  /** When the recording was requested. The transcript begins then, the video a little later. */
  orderedAt?: string
  /** In milliseconds since 1970. Neither the video nor the transcript contains the pauses. */
  pauses?: readonly Pause[]
  stoppedAt?: string
  failureReason?: string
  /** Why a stretch of the session is missing from the video. */
  partialReason?: string
  /** The guarded file in the file store. Pages never learn its key. */
  file?: MediaFacts & { key: string; size: number }
  /** While it runs, with their participant ids, because people may change their names meanwhile. */
  participants: { name: string; uid?: string }[]
  /** Their names, so that the store can search them. Missing in earlier versions. */
  peopleNames?: string
  /**
   * Participant ids of people who had left a clinic's room before, because several patients may
   * follow each other in one sitting.
   */
  leftBefore?: string[]
  folderId: string | null
  shareToken?: string
  share: ShareSettings
  /** How many different viewers have opened its share link, not how often. */
  viewCount: number
  /** "none": nobody has spoken yet. "disabled": transcription was off. */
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
  /** The address of a picture. */
  image?: string
  file?: { name: string; url: string }
  /** Hosts wrote it when their guest wasn't there, so it isn't shown to people with a link. */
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
 * The transcript and chat of a recording. They are stored separately, so that lists of recordings
 * load fast. Long and running recordings have several of these records; `wordsOf` combines them.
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

/** The browsers that have opened a share link, by a digest of their id. Each counts once. */
export const RECORDING_VIEWS = recordKind<{ recordingId: string; viewer: string }>('recording-view', [
  ['recordingId', 'viewer'],
])
