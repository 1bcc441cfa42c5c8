import { createContext } from 'react'
import type { Live } from '@/lib/live/Live'
import { DISCONNECTED, type MeetingStateValue } from './client/MeetingStateValue'

/** The room that screens read. The Studio provides its room client, the Viewer what an attendee may know. */
export const MeetingStateContext = createContext<Live<MeetingStateValue>>(DISCONNECTED)
