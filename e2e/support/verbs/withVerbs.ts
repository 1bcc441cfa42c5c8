import type { Visitor } from '../people/Visitor'
import { doorVerbs } from './doorVerbs'
import { shareVerbs } from './shareVerbs'
import { studioVerbs } from './studioVerbs'

/** Teaches a visitor the verbs of all areas: one file and one line for each. */
export const withVerbs = (visitor: Visitor) =>
  Object.assign(visitor, {
    ...doorVerbs(visitor),
    ...studioVerbs(visitor),
    ...shareVerbs(visitor),
  })

/** What the `person` fixture answers. */
export type Person = ReturnType<typeof withVerbs>
