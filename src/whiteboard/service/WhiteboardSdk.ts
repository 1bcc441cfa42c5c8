/** What the application needs of a whiteboard service. The script in `board/` is one such service. */
import type { BoardRefusal, Rgb } from '@protocol/whiteboard'

export type BoardPhase = 'connected' | 'reconnecting' | 'disconnected'

export type ToolSettings =
  | { tool: 'pencil'; color: Rgb; strokeWidth: number }
  | { tool: 'text'; color: Rgb; textSize: number }
  | { tool: 'eraser'; eraserSize: 1 | 2 | 3 }
  | { tool: 'remover' }
  | { tool: 'selector' }

/** One joined board. Its view can be neither moved nor zoomed. */
export interface BoardRoom {
  readonly phase: BoardPhase
  readonly tool: ToolSettings
  /** Returns the way to unsubscribe. */
  onPhaseChanged: (listener: (phase: BoardPhase) => void) => () => void
  /** Another tool commits an open text box. */
  setTool: (settings: ToolSettings) => void
  /** Draws the board into an element and follows its size; null lets go of it. */
  bindElement: (element: HTMLElement | null) => void
  /** Empties the board for everybody. */
  clearScene: () => void
  /** Draws the whole board into an area of the given size. */
  snapshot: (context: CanvasRenderingContext2D, width: number, height: number) => void
  /** Leaves. What is still unsent is sent all the same, as soon as the service can be reached. */
  disconnect: () => void
}

export interface JoinRoomOptions {
  uuid: string
  roomToken: string
  isWritable: boolean
  /** The accessible name of a text box that is being typed in. */
  textBoxLabel: string
  /**
   * The service refused a change, and it has been undone on this page. "board_gone": the session
   * has ended, and its board with it.
   */
  onRefused: (reason: BoardRefusal | 'board_gone') => void
}

interface WhiteboardSdk {
  joinRoom: (options: JoinRoomOptions) => Promise<BoardRoom>
}

/** What the service's script publishes on the page. */
export interface WhiteboardSdkEntry {
  (setup: { appIdentifier: string; serviceUrl: string }): WhiteboardSdk
  /** Whether something that was drawn on this page has not reached its board yet. It is kept until it has. */
  hasUnsentWork: () => boolean
}

declare global {
  interface Window {
    halvoWhiteboard?: WhiteboardSdkEntry
  }
}
