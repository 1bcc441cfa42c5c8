/** A clinic visit whose earlier call the server could not identify. */
export interface VisitRecovery {
  manager: boolean
  sessionId: string | null
  clinicSelectionRequired: boolean
  clinics: readonly { id: string; name: string }[]
}

/** What lets the media engine into a channel. */
interface MediaPass {
  /** The channel that was asked for: the room's key, or a breakout room's channel. */
  requestedChannel: string
  channel: string
  token: string
  appId: string | null
}

/** Why there is no pass, as the refusal screen shows it. */
export interface PassRefusal {
  message: string
  code?: string | null
  /** A clinic rule refused the entry. */
  isClinicWall?: boolean
  visit?: VisitRecovery
}

/** Whether the page has been let into its media channel. */
export type MediaAccess =
  | { at: 'asking' }
  | { at: 'granted'; pass: MediaPass }
  | { at: 'not-started' }
  | { at: 'refused'; refusal: PassRefusal; isRetrying?: boolean }
