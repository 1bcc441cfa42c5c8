import { choiceOf, numberOf, numberOrNull, recordOf, textOf, firstText } from '@protocol/fields'

/** The part of a clip that plays, in seconds. Without an end it plays to the end of its file. */
export interface Trim {
  start_at: number
  end_at: number | null
}

/**
 * The trim of a record's `playback`. An end that is not after the start counts as none, and so does
 * the end of an uncut clip: editors store its length in whole seconds, and the file may be longer.
 */
export function trimOf(playback: unknown, duration = 0): Trim {
  const { start_at, end_at } = recordOf(playback)
  const start = Math.max(0, numberOf(start_at))
  const end = numberOf(end_at)
  const isUncut = start === 0 && end === duration
  return { start_at: start, end_at: end > start && !isUncut ? end : null }
}

export const clampVolume = (volume: unknown): number => Math.min(100, Math.max(0, numberOf(volume)))

/** How a video or a sound plays for the whole room. */
export interface PlaybackRuntime {
  isPlaying?: boolean
  /** The sender's position in seconds at the moment of sending. */
  currentTime?: number
  /** 0 to 100. */
  volume?: number
  isMuted?: boolean
  /** The sender's clock at sending. Stamps of different senders are never compared. */
  seq?: number
  /** The `seq` of the latest press that the sender knew of; a press names itself. */
  runtimeSeq?: number
}

/** A runtime slot with only those of its fields that can be used; null when there is no slot. */
export function readPlaybackRuntime(slot: unknown): PlaybackRuntime | null {
  if (!slot) return null
  const { isPlaying, currentTime, volume, isMuted, seq, runtimeSeq } = recordOf(slot)
  const position = numberOrNull(currentTime)
  return {
    ...(typeof isPlaying === 'boolean' && { isPlaying }),
    ...(position !== null && { currentTime: Math.max(0, position) }),
    ...(typeof volume === 'number' && { volume: clampVolume(volume) }),
    ...(typeof isMuted === 'boolean' && { isMuted }),
    ...(typeof seq === 'number' && { seq }),
    ...(typeof runtimeSeq === 'number' && { runtimeSeq }),
  }
}

/** What the records of videos and sounds have in common: a name, a folder and a file. */
export interface ClipSource {
  name: string
  description: string
  src_type: 'upload' | 'url' | 'preset'
  file_url: string
  /** Copies of the address, which some writers add. */
  fileUrl?: string
  url?: string
  /** Whole seconds; 0 when unknown. */
  duration: number
  /** For display: "4.2 MB". */
  file_size: string
  folder_id: string
}

export function readClipSource(data: unknown): ClipSource {
  const record = recordOf(data)
  return {
    name: textOf(record.name),
    description: textOf(record.description),
    src_type: choiceOf(record.src_type, ['url', 'preset'], 'upload'),
    file_url: firstText(record, 'file_url', 'fileUrl', 'url'),
    duration: Math.max(0, numberOf(record.duration)),
    file_size: textOf(record.file_size),
    folder_id: textOf(record.folder_id),
  }
}

/** Changes a clip's address in every copy: a stale copy would bring a removed file back. */
export const addressFields = (address: string) => ({ file_url: address, fileUrl: address, url: address })
