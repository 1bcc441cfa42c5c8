import { createLive } from '@/lib/live/Live'

/** Sent on the window to open the poll creator; its detail is `{ question, sourceQuestionId }`. */
export const OPEN_POLL_MODAL_EVENT = 'halvo:open-poll-modal'

/** Whoever listens to that event sets this for as long as it does. Only then do questions offer "Make Poll". */
export const hasPollCreator = createLive(false)
