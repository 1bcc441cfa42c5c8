/*
 * Creates the library for the entry's room and ties it to the stage in one direction: saves and
 * deletions in the library are passed on to the stage elements. A 'library:changed' event makes
 * the store load again.
 */
import { createElementLibrary } from '@/elements/library/ElementLibrary'
import { fetchRoomElementLibrary } from '@/elements/library/fetchRoomElementLibrary'
import { readAgainOn } from '../state/readAgainOn'
import { studioPart } from '../state/studioPart'
import { mayChangeLibrary } from './librarySurface'
import { stageElementsOf } from './StageElements'

/** The room's element library. What is saved or deleted there while it is on stage changes the stage too. */
export const libraryOf = studioPart((studio) => {
  const { room, user } = studio.entry.get()
  const signedIn = mayChangeLibrary(studio) ? 'editor' : 'reader'
  // Without a user the access is 'guest', whatever mayChangeLibrary answers; a signed-in person is
  // an editor or a reader.
  const library = createElementLibrary({
    load: () => fetchRoomElementLibrary(room.key),
    roomId: room.documentId,
    access: user ? signedIn : 'guest',
  })
  const stage = stageElementsOf(studio)
  library.elements.saved.subscribe(stage.showEdit)
  library.elements.deleted.subscribe((element) => void stage.deactivateElement(element))
  readAgainOn(studio, 'library:changed', library.store.reload)
  return library
})
