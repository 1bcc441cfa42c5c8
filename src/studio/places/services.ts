import type { PlaceEntry } from './Place'

/**
 * What runs in the background as long as the page stands, also behind its full-page screens and for the recorder.
 * A part draws nothing: `service(follow)` makes one of a plain function.
 */
export const SERVICES: readonly PlaceEntry[] = []
