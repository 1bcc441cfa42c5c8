import { createContext, useContext } from 'react'
import { createLive, type Live } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { DEFAULT_SESSION } from './session/defaultSession'
import type { RealtimeSession } from './session/RealtimeSession'

/** Holds the session as a live value. Tests and galleries provide their own, made from `DEFAULT_SESSION`. */
export const RealtimeSessionContext = createContext<Live<RealtimeSession>>(createLive(DEFAULT_SESSION))

/** The session for handlers and plain objects, which read it at the moment of use. It never draws again. */
const useLiveRealtimeSession = (): Live<RealtimeSession> => useContext(RealtimeSessionContext)

const whole = (session: RealtimeSession) => session

/**
 * The media session of the page. With a selector the component is drawn again only when its selection changes.
 *
 *     const { isMuted, toggleMute } = useRealtimeSession(({ isMuted, toggleMute }) => ({ isMuted, toggleMute }))
 */
export function useRealtimeSession(): RealtimeSession
export function useRealtimeSession<Selected>(select: (session: RealtimeSession) => Selected): Selected
export function useRealtimeSession(select: (session: RealtimeSession) => unknown = whole): unknown {
  return useLive(useLiveRealtimeSession(), select)
}
