import type { Visitor } from '../people/Visitor'

/** What people do in the Studio: enter a room, see somebody, leave. */
export const studioVerbs = (_visitor: Visitor) => ({})
