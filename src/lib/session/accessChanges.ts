import { createSignal } from '../live/Live'

/** Tells screens that somebody else may have changed the signed-in user's rights. */
export const accessMayHaveChanged = createSignal()
