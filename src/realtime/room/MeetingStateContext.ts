import { createContext } from 'react'
import { DISCONNECTED, type MeetingStateSource } from './client/MeetingStateValue'

/** The room that screens read. The Studio provides its room client, the Viewer what an attendee may know. */
export const MeetingStateContext = createContext<MeetingStateSource>(DISCONNECTED)
