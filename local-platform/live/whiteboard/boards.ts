import { BOARD_LIMITS, type BoardChange, type Mark } from '@protocol/whiteboard'
import { oneOf, within } from '../../ground/storage/conditions'
import { recordKind, type Records } from '../../ground/storage/records'

/** The board of one stage. It lasts as long as its meeting. */
export interface Board {
  roomId: string
  sittingId: string
  stageScope: string
  /** What has been drawn since a moment: counted as it grows, for reading it all at each change would hold up everybody. */
  drawn?: Drawn
}

interface Drawn {
  since: number
  marks: number
  characters: number
}

/** Every page at a board gets all of it: a larger one would reach nobody. */
const LONGEST_BOARD = 10_000_000

const lengthOf = (mark: Mark) => JSON.stringify(mark).length

export const BOARDS = recordKind<Board>('whiteboard', ['roomId'])
const MARKS = recordKind<{ boardId: string; markId: string; mark: Mark }>('whiteboard-mark', [
  'boardId',
  ['boardId', 'markId'],
])

const drawnSince = (boardId: string, since: number) => ({
  boardId,
  ...(since > 0 && { createdAt: within({ from: new Date(since).toISOString() }) }),
})

/** All that was drawn on a board since a moment, in its order. */
export const marksOf = (records: Records, boardId: string, since = 0): Mark[] =>
  records
    .of(MARKS)
    .list(drawnSince(boardId, since))
    .map(({ mark }) => mark)

/** Stores a change; false when the board has no room for it. */
export function changeBoard(records: Records, boardId: string, change: BoardChange, since = 0): boolean {
  const marks = records.of(MARKS)
  const boards = records.of(BOARDS)
  const board = boards.get(boardId)
  if (!board) return false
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
    return true
  }
  const { put: mark } = change
  const known = marks.find({ boardId, markId: mark.id })
  const growth = lengthOf(mark) - (known ? lengthOf(known.mark) : 0)
  if (growth > 0 && before.characters + growth > LONGEST_BOARD) return false
  if (!known && before.marks >= BOARD_LIMITS.marks) return false
  if (known) marks.update(known.id, { mark })
  else marks.create({ boardId, markId: mark.id, mark })
  count(known ? 0 : 1, growth)
  return true
}

/** Leaves nothing of a room's boards. */
export function removeBoardsOf(records: Records, roomId: string): void {
  records.together(() => {
    for (const { id } of records.of(BOARDS).list({ roomId })) records.of(MARKS).removeWhere({ boardId: id })
    records.of(BOARDS).removeWhere({ roomId })
  })
}
