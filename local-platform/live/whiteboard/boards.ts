import { BOARD_LIMITS, type BoardChange, type Mark, type Postmark } from '@protocol/whiteboard'
import { oneOf, within } from '../../ground/storage/conditions'
import { recordKind, type Records } from '../../ground/storage/records'

/** The board of one stage. It lasts as long as its meeting. */
export interface Board {
  roomId: string
  sittingId: string
  stageScope: string
  /**
   * How much has been drawn since a moment. It is counted as it grows, because reading all of it at
   * each change would hold up everybody.
   */
  drawn?: Drawn
}

interface Drawn {
  since: number
  marks: number
  characters: number
}

/** Every page at a board gets all of it: a larger one would reach nobody. */
const LONGEST_BOARD = 10_000_000

/** Each character may be a line that pages have to lay out. Full boards of nothing else stopped them for a minute. */
const CHARACTER_COUNTS = 50

/** How much of a board a mark takes up. */
const lengthOf = (mark: Mark) =>
  JSON.stringify(mark).length + (mark.kind === 'text' ? mark.text.length * CHARACTER_COUNTS : 0)

/** What a board shows at this moment. */
export interface ShownBoard {
  /** What was drawn before this is shown to nobody. */
  since: number
  /** When the talk began in which people draw now; null for hosts among themselves: what they prepare is for everybody. */
  talk: number | null
  /** Whether that talk was over when the drawing arrived. */
  isLate: boolean
  /** The talks whose marks are for hosts alone. */
  past: readonly number[]
  /** Whether guests see less than hosts do at this moment. */
  isWithGuests: boolean
}

/** A change as hosts get it. */
interface Changed {
  change: BoardChange
  isForHosts: boolean
}

export const BOARDS = recordKind<Board>('whiteboard', ['roomId'])
const MARKS = recordKind<BoardMark>('whiteboard-mark', ['boardId', ['boardId', 'markId']])

interface BoardMark {
  boardId: string
  markId: string
  mark: Mark
  /** As in `BoardView`. Sessions of earlier versions don't say: all is then of their first talk. */
  talk?: number | null
  /**
   * For an eraser's line: the talks whose ink it leaves, because the guests who were there did not
   * see that.
   */
  spares?: readonly number[]
}

/** The last change that somebody's page has brought to a board. */
interface LastChange extends Pick<Postmark, 'page' | 'order'> {
  boardId: string
  participantId: string
}

const LAST_CHANGES = recordKind<LastChange>('whiteboard-last-change', [['boardId', 'participantId']])

const WHOLE_BOARD: ShownBoard = { since: 0, talk: null, isLate: false, past: [], isWithGuests: false }

const isPast = ({ talk = 0 }: Pick<BoardMark, 'talk'>, { past }: ShownBoard) =>
  talk !== null && past.includes(talk)

/** The mark as hosts see it. While guests are there who don't, it is pale. */
const asPast = (mark: Mark, { isWithGuests }: ShownBoard): Mark =>
  isWithGuests ? { ...mark, isPast: true } : mark

const drawnSince = (boardId: string, since: number) => ({
  boardId,
  ...(since > 0 && { createdAt: within({ from: new Date(since).toISOString() }) }),
})

/** What somebody gets of a board, in its order. Hosts also see what is past. */
export function marksOf(records: Records, boardId: string, view = WHOLE_BOARD, isForHost = false): Mark[] {
  const shown: BoardMark[] = []
  for (const stored of records.of(MARKS).list(drawnSince(boardId, view.since))) {
    // An eraser's lines stay, so that what was rubbed out of a prepared sheet does not come back.
    const isStillRubbed = stored.mark.kind === 'rub' && shown.length > 0
    if (isForHost || isStillRubbed || !isPast(stored, view)) shown.push(stored)
  }
  return layMarks(shown, view)
}

/** Groups the marks, so that an eraser leaves the ink that it must not rub out. */
function layMarks(shown: readonly BoardMark[], view: ShownBoard): Mark[] {
  const isPale = (stored: BoardMark) =>
    view.isWithGuests && stored.mark.kind !== 'rub' && isPast(stored, view)
  const apart = [
    ...new Set(shown.flatMap((stored) => stored.spares ?? (isPale(stored) ? (stored.talk ?? 0) : []))),
  ]
  if (apart.length === 0) return shown.map(({ mark }) => mark)
  return shown.map((stored) => {
    const { mark, talk = 0, spares = [] } = stored
    if (mark.kind === 'rub') return { ...mark, spares: spares.map((spared) => apart.indexOf(spared)) }
    const layer = talk === null ? -1 : apart.indexOf(talk)
    const told = isPale(stored) ? asPast(mark, view) : mark
    return told.kind === 'ink' && layer >= 0 ? { ...told, layer } : told
  })
}

/** Stores a change and returns who gets it; null when the board has no room for it. */
export function changeBoard(
  records: Records,
  boardId: string,
  change: BoardChange,
  view = WHOLE_BOARD,
): Changed | null {
  const { since, talk, isLate, past, isWithGuests } = view
  const marks = records.of(MARKS)
  const boards = records.of(BOARDS)
  const board = boards.get(boardId)
  if (!board) return null
  const before: Drawn = board.drawn?.since === since ? board.drawn : { since, marks: 0, characters: 0 }
  const count = (more: number, characters: number) =>
    boards.update(boardId, {
      drawn: {
        since,
        marks: Math.max(0, before.marks + more),
        characters: Math.max(0, before.characters + characters),
      },
    })
  if ('remove' in change) {
    const match = { boardId, markId: oneOf(change.remove) }
    const removed = marks.list(match)
    marks.removeWhere(match)
    if (removed.length > 0)
      count(-removed.length, -removed.reduce((sum, { mark }) => sum + lengthOf(mark), 0))
    return { change, isForHosts: false }
  }
  const { put: mark } = change
  const known = marks.find({ boardId, markId: mark.id })
  const growth = lengthOf(mark) - (known ? lengthOf(known.mark) : 0)
  if (growth > 0 && before.characters + growth > LONGEST_BOARD) return null
  if (!known && before.marks >= BOARD_LIMITS.marks) return null
  const isOfPast = known ? isPast(known, view) : isLate && isPast({ talk }, view)
  const spares = mark.kind === 'rub' && isWithGuests ? past.filter((one) => one !== talk) : []
  if (!known) marks.create({ boardId, markId: mark.id, mark, talk, ...(spares.length > 0 && { spares }) })
  // If a prepared text is changed with a guest, it belongs to their talk.
  else marks.update(known.id, { mark, ...(talk !== null && !isOfPast && { talk }) })
  count(known ? 0 : 1, growth)
  return { change: isOfPast ? { put: asPast(mark, view) } : change, isForHosts: isOfPast }
}

/**
 * Whether a page's change was taken before. Its answer may have been lost, and others may have
 * erased since what it drew.
 */
export function wasTaken(records: Records, { page, order, ...place }: LastChange): boolean {
  const last = records.of(LAST_CHANGES).find(place)
  return last?.page === page && order <= last.order
}

export function noteTaken(records: Records, { page, order, ...place }: LastChange): void {
  const changes = records.of(LAST_CHANGES)
  const last = changes.find(place)
  if (last) changes.update(last.id, { page, order })
  else changes.create({ ...place, page, order })
}

/** Leaves nothing of a room's boards. */
export function removeBoardsOf(records: Records, roomId: string): void {
  records.transaction(() => {
    for (const { id: boardId } of records.of(BOARDS).list({ roomId })) {
      records.of(MARKS).removeWhere({ boardId })
      records.of(LAST_CHANGES).removeWhere({ boardId })
    }
    records.of(BOARDS).removeWhere({ roomId })
  })
}
