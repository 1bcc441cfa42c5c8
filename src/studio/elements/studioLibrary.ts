import { createElementLibrary } from '@/elements/library/ElementLibrary'
import { fetchRoomElementLibrary } from '@/elements/library/fetchRoomElementLibrary'
import { hearRoom } from '../state/hearRoom'
import { studioPart } from '../state/studioPart'
import { mayChangeLibrary } from './librarySurface'
import { stageElementsOf } from './StageElements'

/** A change of many elements is told many times, and the whole library is read again for it. */
const READ_AGAIN_AFTER_MS = 1_000

/** The room's element library. What is saved or deleted there while it is on stage changes the stage too. */
export const libraryOf = studioPart((studio) => {
  const { room, user } = studio.entry.get()
  const signedIn = mayChangeLibrary(studio) ? 'editor' : 'reader'
  const library = createElementLibrary({
    load: () => fetchRoomElementLibrary(room.key),
    roomId: room.documentId,
    access: user ? signedIn : 'guest',
  })
  const stage = stageElementsOf(studio)
  library.elements.saved.subscribe(stage.showEdit)
  library.elements.deleted.subscribe((element) => void stage.deactivateElement(element))

  let isDue = false
  function readAgainSoon() {
    if (isDue) return
    isDue = true
    setTimeout(() => {
      isDue = false
      void library.store.reload()
    }, READ_AGAIN_AFTER_MS)
  }
  // The library lasts as long as the page, so it never stops listening.
  hearRoom(studio, 'library:changed', readAgainSoon, new AbortController().signal)
  return library
})
