/** Where the browser keeps what an attendee's pages know. All but the last two are in session storage. */

export const viewerSessionKey = (roomId: string) => `webinar-viewer-session:${roomId || 'pending'}`
export const admissionKeyPrefix = (roomId: string) => `halvo-viewer-admission:${roomId}:`
export const prejoinCompleteKey = (id: string) => `halvo-viewer-prejoin-complete:${id}`
export const prejoinNameKey = (id: string) => `halvo-viewer-prejoin-name:${id}`

export const RETURN_KEY_PREFIX = 'halvo-viewer-return:'
export const AUDIO_ONLY_KEY = 'halvo-viewer-audio-only'
