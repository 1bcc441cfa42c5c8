import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'

/** What the room may hold already when somebody comes in: its parts then don't wait for the join. */
export const hasElements = ({ activeElements }: MeetingStateValue): boolean => activeElements.length > 0
export const hasBreakouts = ({ breakoutSession }: MeetingStateValue): boolean => breakoutSession !== null
export const hasWhiteboard = ({ whiteboardSession }: MeetingStateValue): boolean => whiteboardSession.isOpen
export const hasFeaturedComment = ({ featuredComment }: MeetingStateValue): boolean =>
  featuredComment !== null
export const hasShare = ({ screenShareState }: MeetingStateValue): boolean => screenShareState.isSharing
/** The room has ended, or has put this person out: that may come before the join. */
export const isPutOut = ({ isMeetingEnded, forceDisconnectDetails }: MeetingStateValue): boolean =>
  isMeetingEnded || forceDisconnectDetails !== null
