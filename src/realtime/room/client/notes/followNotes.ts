import type { RoomCore } from '../RoomCore'

/** The server holds the whole transcript; a page that stays for hours keeps its end. */
const KEPT_SEGMENTS = 200

/** Spoken words as they are written down, and the notes made of them. */
export function followNotes({ socket, store }: RoomCore): void {
  socket.on('meeting-state:transcript-segment', ({ segment }) => {
    if (!segment?.id) return
    store.change('transcriptSegments', (segments) =>
      segments.some(({ id }) => id === segment.id)
        ? segments.map((other) => (other.id === segment.id ? segment : other))
        : [...segments, segment].slice(-KEPT_SEGMENTS),
    )
  })
  socket.on('meeting-state:notes-changed', ({ notes, processing = false, error = null }) =>
    store.set({
      notesProcessing: processing,
      notesError: error,
      ...(notes === undefined ? {} : { meetingNotes: notes }),
    }),
  )
}
