import { realTime, type SpeechTiming } from '../CaptionMessage'
import { collapseWhitespace } from '../captionText'
import { deriveSpeechTiming, LONGEST_SPEECH_MS, type SttWord } from './deriveSpeechTiming'
import { walkProtobufFields, type ByteRange } from './walkProtobufFields'

const MESSAGE_FIELD = {
  speaker: 4,
  time: 6,
  word: 10,
  duration: 12,
  language: 15,
  textTime: 16,
  sentence: 19,
}
const WORD_FIELD = { text: 1, start: 2, duration: 3, isFinal: 4 }
const LANGUAGE_TAG = /^[A-Za-z]{2,3}(-[A-Za-z0-9]{2,8})*$/

interface ParsedSpeech extends Required<SpeechTiming> {
  text: string
  speakerUid: string
  sentenceId: string | null
  language: string | null
  hasFinalFlag: boolean
  isFinal: boolean
}

/** "not_stt": the bytes are something else. "malformed": they are such a message, but of no use. */
export type SttParseOutcome = { status: 'not_stt' | 'malformed' } | ({ status: 'parsed' } & ParsedSpeech)

const decoder = new TextDecoder()
const decode = (bytes: Uint8Array, { start, end }: ByteRange) => decoder.decode(bytes.subarray(start, end))

const acceptDuration = (ms = 0) => (ms >= 1 && ms <= LONGEST_SPEECH_MS ? ms : null)
const acceptTime = (ms?: number) => (Number.isSafeInteger(ms) ? realTime(ms) : null)

function readWord(bytes: Uint8Array, { start, end }: ByteRange): SttWord | null {
  const word: SttWord = { text: '', startBits: null, durationMs: null, isFinal: null }
  const isWhole = walkProtobufFields(bytes, start, end, (number, wireType, value) => {
    if (wireType === 2) {
      if (number === WORD_FIELD.text) word.text = decode(bytes, value)
    } else if (number === WORD_FIELD.start) word.startBits = value.varint === 0 ? null : value.low32
    else if (number === WORD_FIELD.duration) word.durationMs = acceptDuration(value.varint)
    else if (number === WORD_FIELD.isFinal) word.isFinal = value.varint !== 0
  })
  return isWhole ? word : null
}

/** Reads the protobuf message of the transcription agent. `now` dates words of a message without any time. */
export function parseSttTextMessage(bytes: Uint8Array, now: number): SttParseOutcome {
  const numbers = new Map<number, number>()
  const read: (SttWord | null)[] = []
  let language = ''
  const isWhole = walkProtobufFields(bytes, 0, bytes.length, (number, wireType, value) => {
    if (wireType === 0) numbers.set(number, value.varint)
    else if (number === MESSAGE_FIELD.word) read.push(readWord(bytes, value))
    else if (number === MESSAGE_FIELD.language) language = decode(bytes, value).trim()
  })
  if (read.length === 0) return { status: 'not_stt' }

  const words = read.filter((word) => word !== null)
  const text = collapseWhitespace(words.map((word) => word.text).join(''))
  if (!isWhole || words.length < read.length || !text) return { status: 'malformed' }

  const hasFinalFlag = words.some(({ isFinal }) => isFinal !== null)
  const times = {
    messageTime: acceptTime(numbers.get(MESSAGE_FIELD.time)),
    textTime: acceptTime(numbers.get(MESSAGE_FIELD.textTime)),
    durationMs: acceptDuration(numbers.get(MESSAGE_FIELD.duration)),
  }
  return {
    status: 'parsed',
    text,
    speakerUid: numbers.get(MESSAGE_FIELD.speaker)?.toString() ?? '',
    sentenceId: numbers.get(MESSAGE_FIELD.sentence)?.toString() ?? null,
    language: LANGUAGE_TAG.test(language) ? language : null,
    hasFinalFlag,
    isFinal: !hasFinalFlag || words.every(({ isFinal }) => isFinal),
    ...deriveSpeechTiming(words, times, now),
  }
}
