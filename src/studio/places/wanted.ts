import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'

/**
 * Whether the room has something to show already when a person enters. Its component then doesn't
 * wait for the join.
 */
export const hasElements = ({ activeElements }: MeetingStateValue): boolean => activeElements.length > 0
export const hasBreakouts = ({ breakoutSession }: MeetingStateValue): boolean => breakoutSession !== null
export const hasWhiteboard = ({ whiteboardSession }: MeetingStateValue): boolean => whiteboardSession.isOpen
export const hasFeaturedComment = ({ featuredComment }: MeetingStateValue): boolean =>
  featuredComment !== null
export const hasShare = ({ screenShareState }: MeetingStateValue): boolean => screenShareState.isSharing
/** The session has ended for this person. That may happen before the join. */
export const isPutOut = ({ isMeetingEnded, forceDisconnectDetails }: MeetingStateValue): boolean =>
  isMeetingEnded || forceDisconnectDetails !== null
