import { notesStatusOf, speakerNotesOf } from '@/elements/records/media/presentation'
import type { StageElement } from '@protocol/room/records'
import { notAllowed, notThere } from '../socket/denied'
import { needManager, shortText, type Handlers, type Seat } from '../socket/seat'
import { needStage } from './needStage'

/** Pages are turned, and notes are read, by the one page that presents the deck. */
export function needPresenter(seat: Seat, deck: StageElement) {
  needManager(seat)
  if (deck._presenterKey !== seat.place.presenterKey) throw notAllowed()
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
  // Whoever takes over may have got the deck as a guest, without its notes.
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
  'presentation:notes': ({ elementId, notesOpen, ...payload }, seat) => {
    const { stage } = needStage(seat, payload)
    const deck = stage.elements.find(
      ({ id, type }) => type === 'presentation' && id === shortText(elementId, 128),
    )
    if (!deck) throw notThere()
    needPresenter(seat, deck)
    if (typeof notesOpen === 'boolean') {
      deck._notesOpen = notesOpen
      seat.room.changed()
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
