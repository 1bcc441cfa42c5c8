/*
 * Turns an address into a replay, or into the reason why there is none. ReplayPage picks the
 * source from the route, and Replay queries the recording for that source and the part named in
 * the address. While nothing has arrived a skeleton stands in; a refusal or an empty answer leads
 * to NoReplay, and data goes to ReplayView. The query repeats itself while the recording is still
 * being worked on.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, CloudOff, Lock, VideoOff } from 'lucide-react'
import { Link, useLocation, useParams, useSearchParams } from 'react-router'
import { doorLink } from '@/auth/session/signInContext'
import { describeFailure } from '@/components/actions/useAction'
import { StateCardPage } from '@/components/chrome/StateCardPage'
import { Button } from '@/components/ui/Button'
import { Skeleton } from '@/components/ui/Skeleton'
import { statusOf } from '@/lib/api/ApiError'
import { useTranslation } from '@/lib/language/translate'
import { PartChoice } from '@/recordings/PartChoice'
import { recordingIdOf } from '@/recordings/record/recording'
import { isRecordingStillWorking } from '@/recordings/record/transcriptState'
import { REPLAY_TRANSCRIPT_POLL_MS } from '@/recordings/transcript/transcriptLines'
import { ReplayFrame } from '../ReplayFrame'
import { fetchReplay, NOT_FOUND, type ReplaySource } from './replayRequests'
import { ReplayView } from './ReplayView'
import { REPLAY_KEY } from './useReplayWords'

/** The server has said no; asking again would not help. */
const isRefusal = (error: unknown) => [200, 400, 401, 403, 404, 410].includes(statusOf(error))

/** Why there is nothing to watch. Without an error, no such recording was found. */
function NoReplay({ error, retry }: { error?: Error | null; retry?: () => void }) {
  const t = useTranslation()
  const { pathname, search } = useLocation()
  // Both cases are final for the visitor, so neither gets a retry button.
  const isMissing = !error || isRefusal(error)
  const reason = describeFailure(t, error, isMissing ? t(NOT_FOUND) : undefined)
  // This has to come before the isMissing branch: 401 is also in the refusal list and would
  // otherwise read as an unavailable recording. The return address keeps the search, since a
  // library replay is named only there.
  if (statusOf(error) === 401) {
    return (
      <StateCardPage
        Icon={Lock}
        title={t('Sign in to watch')}
        body={t('This recording is for signed-in viewers.')}
      >
        <Button asChild size="lg">
          <Link to={doorLink('Login', { returnTo: pathname + search })}>{t('Sign in')}</Link>
        </Button>
      </StateCardPage>
    )
  }
  if (isMissing) return <StateCardPage Icon={VideoOff} title={t('Recording unavailable')} body={reason} />
  return (
    <StateCardPage Icon={CloudOff} title={t('Could not load this recording')} body={reason}>
      <Button size="lg" disabled={!retry} onClick={retry}>
        {t('Try again')}
      </Button>
    </StateCardPage>
  )
}

/**
 * Uses the same column widths as ReplayView, so the layout does not jump when the recording
 * arrives.
 */
function LoadingReplay() {
  const t = useTranslation()
  return (
    <div
      role="status"
      aria-label={t('Loading recording...')}
      className="grid gap-6 lg:grid-cols-[minmax(0,1fr)_26rem]"
    >
      <Skeleton className="h-13 max-w-md lg:col-span-2" />
      <Skeleton className="aspect-video rounded-xl" />
      <Skeleton className="min-h-64 rounded-xl" />
    </div>
  )
}

function Replay({ source }: { source: ReplaySource }) {
  const t = useTranslation()
  const [search, setSearch] = useSearchParams()
  // Empty until a part is chosen. fetchReplay then leaves the part out of a share request, and the
  // answer decides which one is shown.
  const partId = search.get('part') ?? ''
  // The part belongs to the key, so each part is cached by itself and choosing another shows the
  // skeleton until it is read. The REPLAY_KEY prefix lets an owner's action refresh this query
  // along with the words.
  const { data, error, isPending, isFetching, refetch } = useQuery({
    queryKey: [...REPLAY_KEY, 'recording', source, partId],
    queryFn: ({ signal }) => fetchReplay(source, partId, signal),
    retry: false,
    // Gives the delay in milliseconds, or false to stop. A 403 ends the polling, but after a 500
    // it goes on as long as the last known recording is unfinished.
    refetchInterval: ({ state }) =>
      !isRefusal(state.error) && isRecordingStillWorking(state.data?.recording) && REPLAY_TRANSCRIPT_POLL_MS,
  })
  // A link that was turned off takes away what it had shown; a lost connection does not.
  if (!isPending && (!data || isRefusal(error)))
    return <NoReplay error={error} retry={isFetching ? undefined : () => void refetch()} />

  // refetch resolves even when it fails, and its result may still hold the earlier data. Without
  // the check the player would get its expired address back as if it were new.
  async function reread() {
    const answer = await refetch()
    return answer.isError ? undefined : answer.data?.recording
  }
  // Replacing the history entry lets the Back button leave the page instead of stepping through
  // the parts that were watched.
  const choosePart = (part: string) => setSearch({ part }, { replace: true })
  const toLibrary = (
    <Button asChild variant="ghost" size="sm" className="text-muted-foreground">
      <Link to="/Dashboard?tab=recordings">
        <ArrowLeft aria-hidden />
        {t('Recordings')}
      </Link>
    </Button>
  )
  // The key mounts ReplayView anew for another part, so no player state carries over. Polling the
  // same part keeps the key, and playback is not interrupted.
  return (
    <ReplayFrame
      ownerBrand={data?.ownerBrand}
      className="max-w-360"
      label={t('Replay')}
      action={data?.isOwner && toLibrary}
    >
      {data ? (
        <ReplayView
          key={recordingIdOf(data.recording)}
          source={source}
          replay={data}
          reread={reread}
          partChoice={<PartChoice parts={data.allParts} shown={data.recording} onChoose={choosePart} />}
        />
      ) : (
        <LoadingReplay />
      )}
    </ReplayFrame>
  )
}

/** Where a recording is watched: by its share link, or with `recordingId` by its owner. */
export default function ReplayPage() {
  const { shareToken: token } = useParams()
  const recordingId = useSearchParams()[0].get('recordingId')
  // A share token wins over a recordingId. With neither, nothing is requested and the page says at
  // once that no recording was found.
  if (token) return <Replay source={{ by: 'link', token }} />
  return recordingId ? <Replay source={{ by: 'library', recordingId }} /> : <NoReplay />
}
