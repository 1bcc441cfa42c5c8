import { MIN_CLIP_SECONDS as GAP } from '@protocol/clips'
import { clamp } from '@/lib/numbers'

/** The two points of a clip on a recording, and that one's length, all in seconds. */
export interface ClipRange {
  start: number
  end: number
  duration: number
}

export type TrimGrip = 'start' | 'end' | 'playhead'

const HANDLE_REACH_PX = 16

export const withStart = (trim: ClipRange, seconds: number): ClipRange => ({
  ...trim,
  start: clamp(seconds, 0, Math.max(0, trim.end - GAP)),
})

export const withEnd = (trim: ClipRange, seconds: number): ClipRange => ({
  ...trim,
  end: clamp(seconds, trim.start + GAP, trim.duration),
})

/** Starts the clip at the playhead; the end gives way. */
export function startingAt({ end, duration }: ClipRange, position: number): ClipRange {
  const start = clamp(position, 0, Math.max(0, duration - GAP))
  return { start, end: Math.max(end, Math.min(duration, start + GAP)), duration }
}

/** Ends the clip at the playhead; the start gives way. */
export function endingAt({ start, duration }: ClipRange, position: number): ClipRange {
  const end = clamp(position, GAP, duration)
  return { start: Math.min(start, Math.max(0, end - GAP)), end, duration }
}

/** The trim once the video has told its real length. */
export function withMediaDuration(trim: ClipRange, duration: number): ClipRange {
  if (!Number.isFinite(duration) || duration <= 0) return trim
  return {
    start: trim.start > duration ? 0 : trim.start,
    end: Math.min(trim.end || duration, duration),
    duration,
  }
}

/** What a press on the timeline takes hold of. */
export function gripAt({ start, end, duration }: ClipRange, xPx: number, widthPx: number): TrimGrip {
  const distanceTo = (seconds: number) => Math.abs((seconds / duration) * widthPx - xPx)
  if (Math.min(distanceTo(start), distanceTo(end)) > HANDLE_REACH_PX) return 'playhead'
  return distanceTo(start) <= distanceTo(end) ? 'start' : 'end'
}

function gridStepOf(duration: number): number {
  if (duration > 1200) return 300
  if (duration > 300) return 120
  return duration > 120 ? 60 : 30
}

export function gridLinesOf(duration: number): number[] {
  const step = gridStepOf(duration)
  return Array.from({ length: Math.ceil(duration / step) - 1 }, (_, line) => (line + 1) * step)
}

/** Seconds from "90", "1:30" or "0:01:30"; NaN for anything else. */
export function parseClipTime(typed: string): number {
  const text = typed.trim()
  if (/^\d+(\.\d+)?$/.test(text)) return Number(text)
  const parts = /^\d+(:\d+){1,2}$/.test(text) ? text.split(':').map(Number) : [NaN]
  return parts.slice(-2).every((part) => part < 60) ? parts.reduce((sum, part) => sum * 60 + part) : NaN
}
