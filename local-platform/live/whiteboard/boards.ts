import { BOARD_LIMITS, type BoardChange, type Mark } from '@protocol/whiteboard'
import { oneOf, within } from '../../ground/storage/conditions'
import { recordKind, type Records } from '../../ground/storage/records'

/** The board of one stage. It lasts as long as its meeting. */
export interface Board {
  roomId: string
  sittingId: string
  stageScope: string
}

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

/** Stores a change; false when the board has no room for another mark. */
export function changeBoard(records: Records, boardId: string, change: BoardChange, since = 0): boolean {
  const marks = records.of(MARKS)
  if ('remove' in change) {
    marks.removeWhere({ boardId, markId: oneOf(change.remove) })
    return true
  }
  const { put: mark } = change
  const known = marks.find({ boardId, markId: mark.id })
  if (known) marks.update(known.id, { mark })
  else if (marks.count(drawnSince(boardId, since)) >= BOARD_LIMITS.marks) return false
  else marks.create({ boardId, markId: mark.id, mark })
  return true
}

/** Leaves nothing of a room's boards. */
export function removeBoardsOf(records: Records, roomId: string): void {
  records.together(() => {
    for (const { id } of records.of(BOARDS).list({ roomId })) records.of(MARKS).removeWhere({ boardId: id })
    records.of(BOARDS).removeWhere({ roomId })
  })
}
