import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/translate'
import { createLive, type Live } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { renderBoardPng } from './service/renderBoardPng'
import { type JoinedBoard, type JoinOptions, startWhiteboardSession } from './service/startWhiteboardSession'
import type { BoardPhase, BoardRoom, ToolSettings } from './service/WhiteboardSdk'

/**
 * The service learns of new rights a moment after the page. Somebody who may draw but was let in as
 * a reader joins again after each of these delays.
 */
const EDIT_ACCESS_RETRY_DELAYS_MS = [1_000, 3_000, 7_000]

export type BoardState =
  | { at: 'closed' | 'opening' }
  /** While the connection is broken, what is drawn stays on this page until it is back. */
  | { at: 'open'; board: JoinedBoard; isAccessBehind: boolean; isLinked: boolean }
  /** The message is to be translated. */
  | { at: 'failed'; message: string }

/** One page's visit to a board. Starts and stops may overtake each other: only the latest counts. */
export class WhiteboardSession {
  readonly #state = createLive<BoardState>({ at: 'closed' })
  readonly state: Live<BoardState> = this.#state
  readonly #visits = createStillWanted()
  #element: HTMLElement | null = null
  #tool: ToolSettings = { tool: 'selector' }

  get #room(): BoardRoom | null {
    const state = this.#state.get()
    return state.at === 'open' ? state.board.room : null
  }

  get #connectedRoom(): BoardRoom | null {
    return this.#room?.phase === 'connected' ? this.#room : null
  }

  /**
   * Leaves the present board and joins another. Returns it, or null when it failed or was
   * overtaken.
   */
  async startWhiteboard(options: JoinOptions, attempt = 0): Promise<JoinedBoard | null> {
    const signal = this.#visits.begin()
    this.#state.set({ at: 'opening' })
    try {
      const board = await startWhiteboardSession(options)
      if (signal.aborted) board.room.disconnect()
      else this.#take(board, signal, options, attempt)
      return signal.aborted ? null : board
    } catch (error) {
      logger.error('[Whiteboard] Failed to start whiteboard:', error)
      if (!signal.aborted)
        this.#state.set({ at: 'failed', message: error instanceof Error ? error.message : '' })
      return null
    }
  }

  stopWhiteboard(): void {
    this.#visits.end()
    this.#state.set({ at: 'closed' })
  }

  /** The element that the board is drawn into. */
  readonly containerRef = (element: HTMLElement | null): void => {
    this.#element = element
    this.#room?.bindElement(element)
  }

  /** Also holds for every board that is joined later. */
  setWhiteboardTool(settings: ToolSettings): void {
    this.#tool = settings
    this.#room?.setTool(settings)
  }

  /** Empties the board for everyone; false while it is not connected. */
  clearWhiteboard(): boolean {
    this.#connectedRoom?.clearScene()
    return this.#connectedRoom !== null
  }

  /** A PNG of the board; null while it is not connected, and when the service gives no picture. */
  async exportWhiteboardImage(): Promise<Blob | null> {
    const room = this.#connectedRoom
    const width = Math.max(640, this.#element?.clientWidth || 1280)
    const height = Math.max(480, this.#element?.clientHeight || 720)
    try {
      return room && (await renderBoardPng(room, width, height))
    } catch (error) {
      logger.error('[Whiteboard] Failed to export image:', error)
      return null
    }
  }

  #take(board: JoinedBoard, signal: AbortSignal, options: JoinOptions, attempt: number): void {
    const { room, roomUUID } = board
    const lacksAccess = options.canDraw && board.role === 'reader'
    const triesAgain = lacksAccess && attempt < EDIT_ACCESS_RETRY_DELAYS_MS.length
    const joinAgain = () => void this.startWhiteboard({ ...options, existingRoomUUID: roomUUID }, attempt + 1)
    const retry = triesAgain ? setTimeout(joinAgain, EDIT_ACCESS_RETRY_DELAYS_MS[attempt]) : undefined
    const open = (phase: BoardPhase) =>
      this.#state.set({
        at: 'open',
        board,
        isAccessBehind: lacksAccess && !triesAgain,
        isLinked: phase === 'connected',
      })
    const unsubscribe = room.onPhaseChanged((phase) =>
      phase === 'disconnected' ? this.#drop() : open(phase),
    )
    signal.addEventListener('abort', () => {
      clearTimeout(retry)
      unsubscribe()
      room.disconnect()
    })
    room.setTool(this.#tool)
    room.bindElement(this.#element)
    open('connected')
  }

  #drop(): void {
    logger.error('[Whiteboard] Board disconnected unexpectedly; prompting reconnect')
    this.#visits.end()
    this.#state.set({
      at: 'failed',
      message: text('The whiteboard connection dropped. Reconnect to rejoin the shared board.'),
    })
  }
}
