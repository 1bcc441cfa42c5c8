import type { StageElement } from '@protocol/room/records'
import { notesStatusOf, speakerNotesOf } from '@/elements/records/media/presentation'
import { notAllowed, notThere } from '../socket/denied'
import { needManager, shortText, type Handlers, type RoomCaller } from '../socket/roomCaller'
import { needStage } from './needStage'

/**
 * Refuses every page except the one that presents the deck: it alone turns pages and reads notes.
 */
export function needPresenter(caller: RoomCaller, deck: StageElement) {
  needManager(caller)
  if (deck._presenterKey !== caller.participant.presenterKey) throw notAllowed()
}

const notesOf = ({ data }: StageElement) => ({
  notes: speakerNotesOf(data),
  notesStatus: notesStatusOf(data),
})

/** What the room keeps of a deck that is sent again, and the version of its notes. */
export function renewDeck(
  shown: StageElement | undefined,
  sent: StageElement,
  isTakeOver: boolean,
): StageElement {
  if (!shown) return { ...sent, _notesVersion: 1, _notesOpen: false }
  // Somebody who takes over may have got the deck as a guest, without its notes.
  const data = isTakeOver
    ? { ...shown.data, _presentationRuntime: sent.data._presentationRuntime }
    : sent.data
  const deck = { ...sent, data }
  const hasNewNotes = JSON.stringify(notesOf(deck)) !== JSON.stringify(notesOf(shown))
  return {
    ...deck,
    _notesVersion: (shown._notesVersion ?? 0) + (hasNewNotes ? 1 : 0),
    _notesOpen: shown._notesOpen === true && shown._presenterKey === sent._presenterKey,
  }
}

/** The speaker notes of a deck on stage. */
export const deckHandlers: Handlers = {
  'presentation:notes': ({ elementId, notesOpen, ...payload }, caller) => {
    const { stage } = needStage(caller, payload)
    const deck = stage.elements.find(
      ({ id, type }) => type === 'presentation' && id === shortText(elementId, 128),
    )
    if (!deck) throw notThere()
    needPresenter(caller, deck)
    if (typeof notesOpen === 'boolean') {
      deck._notesOpen = notesOpen
      caller.room.changed()
    }
    return {
      ok: true,
      ...notesOf(deck),
      elementId: deck.id,
      version: deck._notesVersion,
      notesOpen: deck._notesOpen === true,
    }
  },
}
