import { listOf, recordOf } from './fields'

/** Where pages and the local platform talk about boards. */
export const WHITEBOARD_NAMESPACE = '/whiteboard'

/** Every board is a sheet of this size, which each screen shows whole, at its own scale. */
export const SHEET = { width: 960, height: 600 } as const

export const BOARD_LIMITS = {
  marks: 5_000,
  pointsOfLine: 500,
  textLength: 2_000,
  removalsAtOnce: 500,
} as const

export type Rgb = readonly [red: number, green: number, blue: number]
export type Point = readonly [x: number, y: number]

interface Drawn {
  /**
   * Sent to hosts only. The mark was drawn with earlier guests, and the guests who are here now
   * don't see it.
   */
  isPast?: true
}

/** A line of the pencil, or one of the eraser, which takes away the ink that was drawn before it. */
export interface Line extends Drawn {
  id: string
  kind: 'ink' | 'rub'
  color: Rgb
  size: number
  points: readonly Point[]
  /** Ink that some eraser must not remove has a layer of its own. */
  layer?: number
  /**
   * The layers that this eraser doesn't remove: the guests who were there didn't see them. If
   * missing, it removes only ink without `isPast`.
   */
  spares?: readonly number[]
}

export interface TextBox extends Drawn {
  id: string
  kind: 'text'
  color: Rgb
  size: number
  /** Its upper left corner. */
  at: Point
  text: string
}

export type Mark = Line | TextBox

/** A mark with a known id replaces the old one. */
export type BoardChange = { put: Mark } | { remove: readonly string[] }

/**
 * Sent with each change. A change may arrive long after it was made, or again when its answer was
 * lost.
 */
export interface Postmark {
  /** The page that made the change. A reloaded page gets a new id. */
  page: string
  /** Greater for each later change of that page. */
  order: number
  /** How long ago it was made. */
  agoMs: number
}

/**
 * The board itself gives the first two reasons. With the others, the change failed or was refused
 * before it got there.
 */
export type BoardRefusal = 'not_allowed' | 'board_full' | 'failed' | 'too_large'

export interface BoardRequests {
  'board:join': (
    ticket: { uuid: string; roomToken: string },
    answer: (answer: { ok: true; marks: Mark[] } | { ok: false; isGone?: boolean }) => void,
  ) => void
  'board:change': (
    change: BoardChange & Partial<Postmark>,
    /**
     * `isOld` changes are accepted but not applied. The board had them already, or they were made
     * for people who have left.
     */
    answer: (
      answer: { ok: true; isOld?: boolean } | { ok: false; reason: BoardRefusal; retryable?: boolean },
    ) => void,
  ) => void
  /** The points that a line has gained since the last time; it is not stored until it is put. */
  'board:drawing': (line: Line) => void
}

export interface BoardNotices {
  'board:changed': (change: BoardChange, author: string) => void
  /** Null if the author has left. */
  'board:drawing': (line: Line | null, author: string) => void
}

const isMarkId = (value: unknown): value is string => typeof value === 'string' && /^[\w-]{1,40}$/.test(value)

const isWithin = (value: unknown, most: number): value is number =>
  typeof value === 'number' && value >= 0 && value <= most

const isPoint = (value: unknown): value is Point =>
  Array.isArray(value) &&
  value.length === 2 &&
  isWithin(value[0], SHEET.width) &&
  isWithin(value[1], SHEET.height)

const isRgb = (value: unknown): value is Rgb =>
  Array.isArray(value) && value.length === 3 && value.every((channel) => isWithin(channel, 255))

/** Reads a mark from outside and keeps only known fields. Returns null if it is invalid. */
export function readMark(value: unknown): Mark | null {
  const { id, kind, color, size, points, at, text } = recordOf(value)
  if (!isMarkId(id) || !isRgb(color) || !isWithin(size, 72)) return null
  if (kind === 'text') {
    const isText = typeof text === 'string' && text.length <= BOARD_LIMITS.textLength
    return isText && isPoint(at) ? { id, kind, color, size, at, text } : null
  }
  const path = listOf(points)
  const isPath = path.length > 0 && path.length <= BOARD_LIMITS.pointsOfLine && path.every(isPoint)
  return isPath && (kind === 'ink' || kind === 'rub') ? { id, kind, color, size, points: path } : null
}

/** Reads a change from outside. Returns null if it is invalid. */
export function readBoardChange(value: unknown): BoardChange | null {
  const { put, remove } = recordOf(value)
  const mark = readMark(put)
  if (mark) return { put: mark }
  const isIdList =
    Array.isArray(remove) && remove.length <= BOARD_LIMITS.removalsAtOnce && remove.every(isMarkId)
  return isIdList ? { remove } : null
}

/** What a page says about its change. Null if anything is missing. */
export function readPostmark(value: unknown): Postmark | null {
  const { page, order, agoMs } = recordOf(value)
  return isMarkId(page) && isWithin(order, Number.MAX_SAFE_INTEGER) && isWithin(agoMs, Infinity)
    ? { page, order, agoMs }
    : null
}
