import { firstField, idText, textOf } from '@protocol/fields'
import { segmentEndSeconds, segmentStartSeconds, type TranscriptSegment } from './transcriptLines'

const LONGEST_LINE = 84
const EARLIEST_BREAK = 40
const SHORTEST_LINE_SECONDS = 1.5
const LETTERS_PER_SECOND = 15
const READING_SECONDS = { least: 3, most: 10 }
/** Speaker ids of the speech-to-text service begin so. */
const MACHINE_SPEAKER = 'deepgram-'

export interface SubtitleCue {
  /** In seconds from the start of the recording. */
  start: number
  end: number
  text: string
  /** Empty on every line but the first of a split cue. */
  speaker: string
}

type Stretch = Pick<SubtitleCue, 'start' | 'end'>

function machineStretchOf(segment: TranscriptSegment): Stretch | null {
  if (!textOf(segment.speakerUid).startsWith(MACHINE_SPEAKER)) return null
  const [start, end] = [segmentStartSeconds(segment), segmentEndSeconds(segment)]
  return start !== null && end !== null && end > start ? { start, end } : null
}

/** Where the speech-to-text service has written, its lines replace the live lines of the same run. */
export function isolateMachineTranscript(segments: readonly TranscriptSegment[]): TranscriptSegment[] {
  const windows = new Map<string, Stretch>()
  for (const segment of segments) {
    const own = machineStretchOf(segment)
    if (!own) continue
    const run = idText(segment.generationId)
    const { start, end } = windows.get(run) ?? own
    windows.set(run, { start: Math.min(start, own.start), end: Math.max(end, own.end) })
  }
  const runs = [...windows]
  return segments.filter((segment) => {
    const [time, ownRun] = [segmentStartSeconds(segment), idText(segment.generationId)]
    if (time === null || machineStretchOf(segment)) return true
    return !runs.some(
      ([run, { start, end }]) => time >= start && time <= end && (!run || !ownRun || run === ownRun),
    )
  })
}

const clean = (value: unknown) => idText(value).replace(/\s+/g, ' ').replaceAll('-->', '→')

/** Each spoken line once, in order. A line without an end of its own ends where it starts. */
function readSpokenLines(segments: readonly TranscriptSegment[]): SubtitleCue[] {
  const lines = new Map<string, SubtitleCue>()
  for (const segment of isolateMachineTranscript(segments)) {
    const [start, text] = [segmentStartSeconds(segment), clean(segment.text)]
    const key = `${start} ${text}`
    if (start === null || start < 0 || !text || lines.has(key)) continue
    const speaker = clean(firstField(segment, 'speakerName', 'speaker_name', 'speaker'))
    lines.set(key, { start, end: segmentEndSeconds(segment) ?? start, text, speaker })
  }
  return [...lines.values()].toSorted((one, other) => one.start - other.start)
}

function splitText(text: string): string[] {
  const lines: string[] = []
  let rest = text
  while (rest.length > LONGEST_LINE) {
    const space = rest.lastIndexOf(' ', LONGEST_LINE)
    const cut = space >= EARLIEST_BREAK ? space : LONGEST_LINE
    lines.push(rest.slice(0, cut))
    rest = rest.slice(cut).trim()
  }
  return rest ? [...lines, rest] : lines
}

function estimateEnd({ start, text }: SubtitleCue, lineCount: number, nextStart = start): number {
  const reading = Math.min(
    READING_SECONDS.most,
    Math.max(READING_SECONDS.least, text.length / LETTERS_PER_SECOND),
  )
  const limit = nextStart > start ? nextStart : Infinity
  return Math.max(start + SHORTEST_LINE_SECONDS * lineCount, Math.min(start + reading, limit))
}

/** A transcript as timed lines of a readable length, sorted by their start. */
export function buildSubtitleCues(segments: readonly TranscriptSegment[] | null | undefined): SubtitleCue[] {
  return readSpokenLines(segments ?? []).flatMap((spoken, place, all) => {
    const { start, speaker } = spoken
    const lines = splitText(spoken.text)
    const end = spoken.end > start ? spoken.end : estimateEnd(spoken, lines.length, all[place + 1]?.start)
    const startOf = (line: number) => start + ((end - start) * line) / lines.length
    return lines.map((text, line) => ({
      start: startOf(line),
      end: startOf(line + 1),
      text,
      speaker: line ? '' : speaker,
    }))
  })
}

/** "01:02:05.500" */
function formatSubtitleTimestamp(seconds: number, separator = '.'): string {
  const ms = Math.max(0, Math.round(seconds * 1000))
  const digits = (value: number, count = 2) => String(Math.floor(value)).padStart(count, '0')
  return `${digits(ms / 3_600_000)}:${digits((ms / 60_000) % 60)}:${digits((ms / 1000) % 60)}${separator}${digits(ms % 1000, 3)}`
}

const timesOf = ({ start, end }: Stretch, separator: string) =>
  `${formatSubtitleTimestamp(start, separator)} --> ${formatSubtitleTimestamp(end, separator)}`

const VTT_SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }
/** Players read these signs of an SRT file as markup, and it has no way to escape them. */
const SRT_SIGNS: Record<string, string> = { '<': '‹', '>': '›', '{': '(', '}': ')' }

const replaceSigns = (text: string, signs: Record<string, string>) =>
  text.replace(/[&<>{}]/g, (sign) => signs[sign] ?? sign)

/** The text of a video's subtitle track. By default its lines stand clear of controls that lie over the picture. */
export function buildWebVttSubtitles(
  cues: readonly SubtitleCue[],
  placing = 'line:70%,end size:90%',
): string {
  const blocks = cues.map((cue) => `${timesOf(cue, '.')} ${placing}\n${replaceSigns(cue.text, VTT_SIGNS)}\n`)
  return `WEBVTT\n\n${blocks.join('\n')}`
}

/** The text of a subtitle file for download, with the speakers. */
export function buildSrtSubtitles(cues: readonly SubtitleCue[]): string {
  const blocks = cues.map((cue, index) => {
    const said = cue.speaker ? `${cue.speaker}: ${cue.text}` : cue.text
    return `${index + 1}\r\n${timesOf(cue, ',')}\r\n${replaceSigns(said, SRT_SIGNS)}\r\n`
  })
  return blocks.join('\r\n')
}
