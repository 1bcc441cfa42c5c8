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
  /** Hosts alone have it: it was drawn with a guest before, and whoever is there now does not see it. */
  isPast?: true
}

/** A line of the pencil, or one of the eraser, which takes away the ink that was drawn before it. */
export interface Line extends Drawn {
  id: string
  kind: 'ink' | 'rub'
  color: Rgb
  size: number
  points: readonly Point[]
  /** Ink that some eraser leaves lies on a layer of its own. */
  layer?: number
  /** The layers that an eraser leaves, as they were not there for all who drew then. Missing: all that are pale. */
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

/** Said of a change, for one may arrive long after it was made, and again when its answer was lost. */
export interface Postmark {
  /** The page that made it, as long as it is not loaded anew. */
  page: string
  /** Greater for each later change of that page. */
  order: number
  /** How long ago it was made. */
  agoMs: number
}

/** The last two come from before the board: the change failed there, or is too large. */
export type BoardRefusal = 'not_allowed' | 'board_full' | 'failed' | 'too_large'

export interface BoardRequests {
  'board:join': (
    ticket: { uuid: string; roomToken: string },
    answer: (answer: { ok: true; marks: Mark[] } | { ok: false; isGone?: boolean }) => void,
  ) => void
  'board:change': (
    change: BoardChange & Partial<Postmark>,
    /** An old change is settled without being laid over the board: it was taken before, or made for people who have gone. */
    answer: (
      answer: { ok: true; isOld?: boolean } | { ok: false; reason: BoardRefusal; retryable?: boolean },
    ) => void,
  ) => void
  /** The points that a line has gained since the last time; it is not stored until it is put. */
  'board:drawing': (line: Line) => void
}

export interface BoardNotices {
  'board:changed': (change: BoardChange, author: string) => void
  /** Without a line, the author has gone. */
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

/** A mark from outside with its known fields only; null for what is none. */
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

/** A change from outside; null for what is none. */
export function readBoardChange(value: unknown): BoardChange | null {
  const { put, remove } = recordOf(value)
  const mark = readMark(put)
  if (mark) return { put: mark }
  const isIdList =
    Array.isArray(remove) && remove.length <= BOARD_LIMITS.removalsAtOnce && remove.every(isMarkId)
  return isIdList ? { remove } : null
}

/** What a page says of its change. Nothing is known of one that does not say it. */
export function readPostmark(value: unknown): Postmark | null {
  const { page, order, agoMs } = recordOf(value)
  return isMarkId(page) && isWithin(order, Number.MAX_SAFE_INTEGER) && isWithin(agoMs, Infinity)
    ? { page, order, agoMs }
    : null
}
