/*
 * Shows one recording to its host, choosing which of its parts is on screen from the address. The
 * route gives the recording's id and the part parameter names the part; useRecordingParts turns
 * both into the shown part and the list to choose from. Until there is a part to show, NoRecording
 * stands in with a skeleton, a not-found notice or an error with a retry. After a deletion the
 * page clears the cached library and goes back to it.
 */
import { useQueryClient } from '@tanstack/react-query'
import { ArrowLeft } from 'lucide-react'
import { Link, Navigate, useNavigate, useParams, useSearchParams } from 'react-router'
import { AskOxaDrawer } from '@/assistant/chat/AskOxaDrawer'
import { describeFailure } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { Skeleton } from '@/components/ui/Skeleton'
import { statusOf } from '@/lib/api/ApiError'
import { useTranslation } from '@/lib/language/translate'
import { PartChoice } from '../PartChoice'
import { recordingIdOf } from '../record/recording'
import { LIBRARY_KEY } from '../record/recordingRequests'
import { RecordingBackdrop } from '../RecordingBackdrop'
import { PartView } from './PartView'
import { type RecordingParts, useRecordingParts } from './useRecordingParts'

const LIBRARY_PATH = '/Dashboard?tab=recordings'

/** While the recording loads, and when it cannot be. */
function NoRecording({ query }: Pick<RecordingParts, 'query'>) {
  const t = useTranslation()
  if (query.isPending) {
    return (
      <div
        role="status"
        aria-label={t('Loading recording...')}
        className="grid gap-6 lg:grid-cols-[minmax(0,1fr)_26rem]"
      >
        <Skeleton className="h-14 max-w-md lg:col-span-2" />
        <Skeleton className="aspect-video rounded-xl" />
        <Skeleton className="min-h-64 rounded-xl" />
      </div>
    )
  }
  // Reached without an error too, when the request succeeded but gave no part to show. A 404 gets
  // the same notice and no retry button, while other failures can be tried again.
  if (!query.isError || statusOf(query.error) === 404) {
    const message = t('It may have been deleted, or it belongs to another account.')
    return (
      <NoticePanel className="mt-24" headingTag="h1" title={t('Recording not found')} message={message} />
    )
  }
  return (
    <NoticePanel
      className="mt-24"
      headingTag="h1"
      severity="error"
      title={t('Could not load this recording')}
      message={describeFailure(t, query.error)}
    >
      <Button variant="outline" disabled={query.isFetching} onClick={() => void query.refetch()}>
        {t('Try again')}
      </Button>
    </NoticePanel>
  )
}

/**
 * The page mounts this with the recording's id as key, so moving to another recording starts with
 * fresh state.
 */
function RecordingDetail({ rootId }: { rootId: string }) {
  const [search, setSearch] = useSearchParams()
  const navigate = useNavigate()
  const cache = useQueryClient()
  const capture = useRecordingParts(rootId, search.get('part'))
  const { shown, parts } = capture
  // Must stay below the hooks, since React needs the same hooks to run on each render.
  if (!shown) return <NoRecording query={capture.query} />

  // The order matters. The library's cache goes first, so the list is fetched anew and does not
  // show the deleted recording. The page's own queries go only after the navigation, because a
  // page still on screen could ask again for what was just deleted. Replacing the history entry
  // keeps the Back button from returning here.
  async function leave() {
    cache.removeQueries({ queryKey: LIBRARY_KEY })
    await navigate(LIBRARY_PATH, { replace: true })
    cache.removeQueries({ queryKey: ['admin-recording'] })
  }
  // Choosing a part writes it to the address, so a reload shows the same part. The entry is
  // replaced, so Back leaves the page and does not step through earlier parts. Other search
  // parameters are dropped, because the new set holds only the part.
  const partChoice = (
    <PartChoice parts={parts} shown={shown} onChoose={(part) => setSearch({ part }, { replace: true })} />
  )
  // The key changes with the part, so React builds a new PartView and no state of the former part
  // carries over.
  return (
    <PartView
      key={recordingIdOf(shown)}
      part={shown}
      capture={capture}
      partChoice={partChoice}
      onDeleted={() => void leave()}
    />
  )
}

/** The host's page for one recording. */
export default function AdminRecording() {
  const t = useTranslation()
  const { recordingId } = useParams()
  // Without an id there is nothing to load, so the visitor goes to the library, and this address
  // leaves no history entry.
  if (!recordingId) return <Navigate to={LIBRARY_PATH} replace />
  return (
    <RecordingBackdrop mostThrown={6} mostAlive={40}>
      <main className="mx-auto flex max-w-360 flex-col gap-5 px-2 pt-4 pb-12 md:px-8 md:pt-6">
        <Button asChild variant="ghost" size="sm" className="-mb-3 -ml-3 self-start text-muted-foreground">
          <Link to={LIBRARY_PATH}>
            <ArrowLeft aria-hidden />
            {t('Recordings')}
          </Link>
        </Button>
        <RecordingDetail key={recordingId} rootId={recordingId} />
      </main>
      <AskOxaDrawer />
    </RecordingBackdrop>
  )
}
