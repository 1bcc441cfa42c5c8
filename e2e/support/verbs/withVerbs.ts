import type { Visitor } from '../people/Visitor'
import { captionVerbs } from './captionVerbs'
import { chatVerbs } from './chatVerbs'
import { contractEditorVerbs } from './contractEditorVerbs'
import { contractSigningVerbs } from './contractSigningVerbs'
import { doorVerbs } from './doorVerbs'
import { elementVerbs } from './elementVerbs'
import { figureVerbs } from './figureVerbs'
import { peopleVerbs } from './peopleVerbs'
import { productionVerbs } from './productionVerbs'
import { sellingVerbs } from './sellingVerbs'
import { shareVerbs } from './shareVerbs'
import { studioVerbs } from './studioVerbs'
import { viewerVerbs } from './viewerVerbs'
import { whiteboardVerbs } from './whiteboardVerbs'

/** Gives a visitor the actions of all areas. Each area has one file and one line here. */
export const withVerbs = (visitor: Visitor) =>
  Object.assign(visitor, {
    ...captionVerbs(visitor),
    ...chatVerbs(visitor),
    ...contractEditorVerbs(visitor),
    ...contractSigningVerbs(visitor),
    ...doorVerbs(visitor),
    ...elementVerbs(visitor),
    ...figureVerbs(visitor),
    ...productionVerbs(visitor),
    ...studioVerbs(visitor),
    ...peopleVerbs(visitor),
    ...sellingVerbs(visitor),
    ...shareVerbs(visitor),
    ...viewerVerbs(visitor),
    ...whiteboardVerbs(visitor),
  })

/** What the `person` fixture answers. */
export type Person = ReturnType<typeof withVerbs>
