/*
 * Turns any received value into a whiteboard record, and holds the frozen annotation record that
 * stands for no strokes.
 */
import { recordOf } from '@protocol/fields'
import type { AnnotationState, WhiteboardState } from '@protocol/room/records'
import { textOrNull } from '../fields'

export const NO_ANNOTATION: Readonly<AnnotationState> = Object.freeze({ shareId: null, strokes: [] })

export function normalizeWhiteboardSession(value: unknown): WhiteboardState {
  const { _stageScope, ...session } = recordOf(value)
  // Without a room and not open, nothing but a boolean interactive survives.
  if (session.roomUUID || session.isOpen)
    return { ...session, roomUUID: textOrNull(session.roomUUID), isOpen: !!session.isOpen }
  const { interactive } = session
  return { roomUUID: null, isOpen: false, ...(typeof interactive === 'boolean' ? { interactive } : {}) }
}
