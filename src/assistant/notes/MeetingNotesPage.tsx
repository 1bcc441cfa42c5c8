/*
 * Chooses between three views: a recap, a picked note, or the list. The recap is named by the
 * `oxa` query parameter and goes before a picked note, which lives only in this component's state.
 * The list's query and filter are held here, above the views, so that they outlast a visit to a
 * note or recap.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { listOf } from '@protocol/fields'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { requestJson } from '@/lib/api/requestJson'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { AskOxaDrawer } from '../chat/AskOxaDrawer'
import { hasMeetingNotes, type MeetingNote, recordingToMeetingNote } from './meetingNote'
import { NO_FILTER, NotesList } from './NotesList'
import { OxaRecapView } from './recap/OxaRecapView'

const MeetingNoteDetail = lazyPage(() => import('./detail/MeetingNoteDetail'))

/**
 * Recordings without notes are dropped before the conversion. The signal lets the query cancel a
 * request whose result is no longer wanted.
 */
async function listMeetingNotes({ signal }: { signal: AbortSignal }): Promise<MeetingNote[]> {
  const { recordings } = await requestJson('/recording/user/list?includeNotes=1', { signal })
  return listOf(recordings).filter(hasMeetingNotes).map(recordingToMeetingNote)
}

/**
 * The page of all meetings with notes. An open recap has an address; an open note doesn't survive a
 * reload.
 */
export default function MeetingNotesPage() {
  const [query, setQuery] = useSearchParams()
  // `NotesList` is unmounted while a note or recap is open, so a filter kept in it would be lost
  // on the way back.
  const [filter, setFilter] = useState(NO_FILTER)
  const [picked, pick] = useState<MeetingNote | null>(null)
  const notes = useQuery({
    queryKey: ['meeting-notes-recordings'],
    queryFn: listMeetingNotes,
    refetchOnWindowFocus: true,
  })
  const recapId = query.get('oxa')
  // The views swap in place, so without this a note opened from far down the list would start
  // scrolled down too.
  useEffect(() => {
    window.scrollTo(0, 0)
  }, [recapId, picked])
  // Null while nothing is picked, which lets `note ?? list` below fall through to the list.
  // Deleting a transcript fetches the list again, as that meeting may no longer belong in it.
  const note = picked && (
    <LoadBoundary pending={<LoaderScene variant="panel" />}>
      <MeetingNoteDetail
        transcript={picked}
        onBack={() => pick(null)}
        onTranscriptDeleted={() => void notes.refetch()}
      />
    </LoadBoundary>
  )
  const list = (
    <NotesList
      notes={notes}
      filter={filter}
      onFilter={setFilter}
      onOpenNote={pick}
      onOpenRecap={(oxa) => setQuery({ oxa })}
    />
  )
  return (
    <div className="native-safe-page min-h-dvh overflow-x-clip bg-background pt-[env(safe-area-inset-top)]">
      <main className="mx-auto max-w-page px-4 pt-4 pb-12 md:px-8 md:pt-6">
        {recapId ? (
          <OxaRecapView key={recapId} oxaSessionId={recapId} onBack={() => setQuery({})} />
        ) : (
          (note ?? list)
        )}
      </main>
      <AskOxaDrawer />
    </div>
  )
}
