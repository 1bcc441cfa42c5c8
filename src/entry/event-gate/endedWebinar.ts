import { createContext, useContext } from 'react'

/** The ended webinar that the page behind the gate was opened for; empty when there is none. */
export const EndedWebinarContext = createContext('')

export const useEndedWebinarId = (): string => useContext(EndedWebinarContext)
