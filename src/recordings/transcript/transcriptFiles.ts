/*
 * Writes transcripts and meeting chats as plain text and names the resulting files. Chat messages
 * come with varying field names, so small readers settle sender, text, image, file and time first,
 * and one shared body builder lays them out. That body ends up either in a chat file of its own or
 * below the transcript.
 */
import { type AnyRecord, firstField, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { utcDayOf } from '@protocol/utcDays'
import { downloadText } from '@/lib/platform/downloadBlob'
import { formatEvenTimeOfDay } from '@/lib/time/formats'
import { firstFilledText } from '../record/playbackState'
import type { TranscriptLine } from './transcriptLines'

/** The line under a heading of an exported text. */
export const HEADING_RULE = '='.repeat(50)

/**
 * Names are tried from left to right and the first filled one wins; the fallback also covers a
 * sender that is an empty text.
 */
export const getChatSenderName = (message: AnyRecord, fallback = 'Unknown'): string =>
  firstFilledText(message, 'senderName', 'sender_name', 'user', 'userName', 'username', 'author', 'sender') ||
  fallback

export const getChatMessageText = (message: AnyRecord): string =>
  firstFilledText(message, 'text', 'message', 'content')

/**
 * Gives null instead of an empty text, so callers can test for a missing image.
 */
export const getChatMessageImage = (message: AnyRecord): string | null =>
  firstFilledText(message, 'image', 'imageUrl', 'attachment') || null

/** A document that was sent with a message. */
export function getChatMessageFile(message: AnyRecord): { name: string; url: string } | null {
  // The url decides: without one there is no file, while a missing name merely becomes an empty
  // text.
  const { name, url } = recordOf(message.file)
  return textOf(url) ? { name: textOf(name), url: textOf(url) } : null
}

/** The local time of day of a message; a text that is one already stays. */
function formatChatMessageTime(value: unknown): string {
  // "9:05 am" and "14:30" pass through trimmed; anything else, such as a full timestamp, goes to
  // the formatter.
  if (/^\d{1,2}:\d\d( ?[ap]m)?$/i.test(trimmedTextOf(value))) return trimmedTextOf(value)
  return formatEvenTimeOfDay(value)
}

export const chatTimeOf = (message: AnyRecord): string =>
  formatChatMessageTime(firstField(message, 'timestamp', 'createdAt', 'time'))

/**
 * Messages are numbered from 1 in the order given; nothing is sorted here.
 */
const buildChatTranscriptBody = (messages: readonly AnyRecord[]): string =>
  messages
    .map((message, index) => {
      const [time, said, image, file] = [
        chatTimeOf(message),
        getChatMessageText(message),
        getChatMessageImage(message),
        getChatMessageFile(message),
      ]
      const fileLine = file ? `  [File: ${file.name} ${file.url}]\n` : ''
      // An empty time leaves no brackets because && yields the empty text itself. This relies on a
      // string: null would be printed as a word, which is why the image and the file use a
      // conditional instead.
      const head = `[${index + 1}] ${time && `[${time}] `}${getChatSenderName(message)}:\n`
      return `${head}${said && `  ${said}\n`}${image ? `  [Image: ${image}]\n` : ''}${fileLine}\n`
    })
    .join('')

/**
 * The date goes into the heading only; the default file name does not use it.
 */
interface ChatFile {
  title?: string
  date?: Date
  filename?: string
}

const buildChatTranscriptText = (
  messages: readonly AnyRecord[],
  { title = 'Meeting Chat Transcript', date }: ChatFile = {},
): string => `${title} - ${utcDayOf(date)}\n${HEADING_RULE}\n\n${buildChatTranscriptBody(messages)}`

/** Saves a chat as a text file; nothing for an empty one. */
export function downloadChatTranscript(
  messages: readonly AnyRecord[] | null | undefined,
  file: ChatFile = {},
): void {
  // Covers null, undefined and an empty list alike.
  if (!messages?.length) return
  downloadText(buildChatTranscriptText(messages, file), file.filename ?? `chat-transcript-${utcDayOf()}.txt`)
}

/** The whole transcript as plain text, with the chat after it. */
export function buildTranscriptText(lines: readonly TranscriptLine[], chat: readonly AnyRecord[]): string {
  // Label and speaker each vanish with their brackets when empty: a full line reads "[62:05]
  // [Ana]: Hello", a bare one just "Bye".
  const said = lines.map(
    ({ label, speaker, text }) => `${label && `[${label}] `}${speaker && `[${speaker}]: `}${text}\n\n`,
  )
  const written = chat.length > 0 ? `\nChat\n${HEADING_RULE}\n\n${buildChatTranscriptBody(chat)}` : ''
  return `Transcript - ${utcDayOf()}\n\n${said.join('')}${written}`
}

/**
 * Keeps the last eight characters of the id; an empty id drops its hyphen too, giving
 * "transcript-", the day and the ending.
 */
export const transcriptFileName = (recordingId: string, ending: 'txt' | 'srt' | 'vtt'): string =>
  `transcript${recordingId && `-${recordingId.slice(-8)}`}-${utcDayOf()}.${ending}`
