import { createSignal } from '../live/Live'

/**
 * Tells screens that somebody else may have changed the signed-in user's rights. `isCertain` if the server
 * says so; a new connection may only have missed that.
 */
export const accessMayHaveChanged = createSignal<[isCertain?: boolean]>()
