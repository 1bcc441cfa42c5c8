import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'

/** Whether people who are not on stage may draw. */
export const isBoardInteractive = ({
  whiteboardSession,
  hostControls,
}: Pick<MeetingStateValue, 'whiteboardSession' | 'hostControls'>): boolean =>
  whiteboardSession.interactive === true || hostControls.allowGuestWhiteboard
