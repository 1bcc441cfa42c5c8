/*
 * Shows a workspace's clips in a searchable grid, next to a tab with their analytics. The page
 * component owns the typed search, the chosen folder and the open dialog; it passes a filter down
 * to the grid, which loads the matching pages through useClips. Cards report back which dialog
 * they want, and that request is stored at the top, where the lazily loaded dialog is rendered. An
 * empty list goes to NoClips, which tells a failed read from a filter without matches and from a
 * library without clips.
 */
import { keepPreviousData, useInfiniteQuery } from '@tanstack/react-query'
import { ChartColumn, Scissors, SearchX, Sparkles } from 'lucide-react'
import { Suspense, useDeferredValue, useState } from 'react'
import { Link } from 'react-router'
import { describeFailure } from '@/components/actions/useAction'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { EmptyState } from '@/components/ui/EmptyState'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { SearchField } from '@/components/ui/SearchField'
import { Skeleton } from '@/components/ui/Skeleton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { apiClient } from '@/lib/api/apiClient'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useAuth } from '@/lib/session/AuthProvider'
import { useRecordingFolders } from '../../folders/recordingFolders'
import { folderChoices } from '../clipControls'
import { CLIPS_KEY, isBeingCut, readClip } from '../clipRecord'
import { ClipCard } from './ClipCard'
import type { OpenDialog } from './LibraryDialog'

/**
 * The dialogs bring editors and a player with them, so their code is loaded only when a dialog is
 * first rendered.
 */
const LibraryDialog = lazyPage(() => import('./LibraryDialog'))
const ClipAnalyticsDashboard = lazyPage(() => import('../analytics/ClipAnalyticsDashboard'))

/**
 * Serves as the page size, as the step of the offset and as the test for a full page, so the three
 * can't drift apart.
 */
const PAGE_SIZE = 24
const CUTTING_POLL_MS = 5_000
/**
 * Stands for "no folder filter" in the select and in the state. It is left out of the query and
 * never sent as a folder id.
 */
const ALL_FOLDERS = 'all'
const GRID = 'grid grid-cols-[repeat(auto-fill,minmax(min(16.5rem,100%),1fr))] gap-4'

/**
 * Both fields are always set: an empty search and ALL_FOLDERS mean that nothing is filtered.
 */
interface ClipFilter {
  search: string
  folderId: string
}

/** The clips, newest first. They are read again while one is being cut. */
function useClips({ search, folderId }: ClipFilter) {
  // Spreading an empty string or false adds no field, so unused filters stay out of the query. The
  // search "demo" in all folders gives { q: "demo" }, and no filter at all gives an empty object.
  const query = { ...(search && { q: search }), ...(folderId !== ALL_FOLDERS && { folder_id: folderId }) }
  // The query is part of the key, so each filter has its own cached pages and a new one starts at
  // offset 0. Until its first page arrives, the previous clips stay on screen as placeholder data.
  return useInfiniteQuery({
    queryKey: [...CLIPS_KEY, query],
    // Passing the signal on lets the request be cancelled once its result is no longer wanted.
    queryFn: async ({ pageParam: skip, signal }) =>
      (
        await apiClient.entities.RepurposedClip.filter(query, '-created_date', PAGE_SIZE, skip, { signal })
      ).map(readClip),
    initialPageParam: 0,
    // A full page is taken as a sign that more may follow. With 48 clips the offsets are 0, 24 and
    // 48; the third page comes back empty and ends the list. A last page of 10 ends it at once.
    getNextPageParam: (last, _all, skip) => (last.length === PAGE_SIZE ? skip + PAGE_SIZE : undefined),
    placeholderData: keepPreviousData,
    staleTime: 0,
    refetchOnWindowFocus: true,
    // Looks through all loaded pages, not just the first. Polling ends by itself with the first
    // answer in which no clip is being cut.
    refetchInterval: ({ state }) => (state.data?.pages.flat().some(isBeingCut) ? CUTTING_POLL_MS : false),
  })
}

/**
 * The order of the cases matters: a failed read also leaves the list empty, so the error is tested
 * before anything claims that there are no clips.
 */
function NoClips({ list, isFiltered }: { list: ReturnType<typeof useClips>; isFiltered: boolean }) {
  const t = useTranslation()
  const { user } = useAuth()
  if (list.isError) {
    return (
      <Card className="py-6">
        <NoticePanel
          severity="error"
          title={t('Could not load your clips')}
          message={describeFailure(t, list.error)}
        >
          <Button variant="outline" disabled={list.isFetching} onClick={() => void list.refetch()}>
            {t('Try again')}
          </Button>
        </NoticePanel>
      </Card>
    )
  }
  // Comes before the cases for an empty library, because clips may well exist outside the current
  // filter.
  if (isFiltered)
    return (
      <EmptyState
        className="rounded-xl border border-dashed"
        icon={SearchX}
        title={t('No clips found')}
        message={t('Try another title or folder.')}
      />
    )
  // Team members can't make clips: they only view their team's recordings.
  if (user?.teamMemberId)
    return (
      <EmptyState
        className="rounded-xl border border-dashed"
        icon={Scissors}
        title={t('No clips yet')}
        message={t('The workspace owner cuts clips out of the recordings. You find them here then.')}
      />
    )
  return (
    <EmptyState
      className="rounded-xl border border-dashed"
      icon={Scissors}
      title={t('No clips yet')}
      message={t('Cut the best moments out of a recording, and share them with a link.')}
    >
      <Button variant="outline" asChild>
        <Link to="/Dashboard?tab=recordings">{t('Choose a recording')}</Link>
      </Button>
    </EmptyState>
  )
}

/**
 * Pages are flattened into a Map, so a repeated id keeps the place of its first occurrence but the
 * record of its last. React also needs the ids to be unique, as they are the list keys.
 */
function ClipGrid({ filter, onOpen }: { filter: ClipFilter; onOpen: (dialog: OpenDialog) => void }) {
  const t = useTranslation()
  const list = useClips(filter)
  // By id: when a clip is added between two requests, one clip comes with both pages.
  const clips = [...new Map(list.data?.pages.flat().map((clip) => [clip.id, clip])).values()]
  // Pending means that there is neither data nor a placeholder, so the skeletons don't return when
  // the filter changes and earlier clips can stay.
  if (list.isPending) {
    return (
      <div className={GRID}>
        {[0, 1, 2, 3].map((place) => (
          <Skeleton key={place} className="h-88 rounded-xl" />
        ))}
      </div>
    )
  }
  // A failed first read has no pages and ends up here too. When a later read fails, the clips
  // already loaded stay visible instead.
  if (clips.length === 0) {
    return <NoClips list={list} isFiltered={filter.search !== '' || filter.folderId !== ALL_FOLDERS} />
  }
  return (
    <>
      <ul className={GRID}>
        {clips.map((clip) => (
          <li key={clip.id} className="min-w-0">
            <ClipCard clip={clip} onOpen={(name) => onOpen({ name, clip })} />
          </li>
        ))}
      </ul>
      {list.hasNextPage && (
        <Button
          variant="outline"
          className="mx-auto mt-6 flex"
          disabled={list.isFetchingNextPage}
          onClick={() => void list.fetchNextPage()}
        >
          {t('Show more')}
        </Button>
      )}
    </>
  )
}

/** A workspace's clips with their state, and how they are watched. */
export default function ClipsLibrary() {
  const t = useTranslation()
  const { user } = useAuth()
  const [view, setView] = useState('library')
  // Kept here and not in the search field, which is removed while the analytics tab is shown; the
  // text is still there on return.
  const [typed, setTyped] = useState('')
  const [chosenId, chooseFolder] = useState(ALL_FOLDERS)
  // Null means that no dialog is open. The clip inside is the record as it was when its card was
  // pressed; later polls don't replace it.
  const [open, setOpen] = useState<OpenDialog | null>(null)
  // Typing stays responsive while the grid follows at lower priority. Trimming makes "demo" and
  // "demo " the same query, and spaces alone count as no search.
  const search = useDeferredValue(typed.trim())
  // Empty while the folders load or when they can't be read; the list is then unfiltered and the
  // folder select hidden.
  const folders = useRecordingFolders().data ?? []
  // Clips of a folder that is gone are among all others again.
  const folderId = folders.some(({ id }) => id === chosenId) ? chosenId : ALL_FOLDERS
  return (
    <Tabs value={view} onValueChange={setView}>
      <div className="flex flex-wrap items-center gap-3">
        <TabsList>
          <TabsTrigger value="library">
            <Scissors aria-hidden />
            {t('Library')}
          </TabsTrigger>
          <TabsTrigger value="analytics">
            <ChartColumn aria-hidden />
            {t('Analytics')}
          </TabsTrigger>
        </TabsList>
        {view === 'library' && (
          <div className="flex min-w-0 flex-1 gap-2 max-lg:order-last max-lg:basis-full">
            <SearchField
              className="max-w-xs flex-1"
              placeholder={t('Search clips...')}
              value={typed}
              onChange={setTyped}
            />
            {folders.length > 0 && (
              <ChoiceSelect
                aria-label={t('Filter by folder')}
                className="w-auto max-w-1/2 sm:w-44"
                value={folderId}
                choices={[[ALL_FOLDERS, t('All folders')], ...folderChoices(folders)]}
                onChange={chooseFolder}
              />
            )}
          </div>
        )}
        {/* It finds nothing for team members: they only view their team's recordings. */}
        {!user?.teamMemberId && (
          <Button className="ml-auto" onClick={() => setOpen({ name: 'generate' })}>
            <Sparkles aria-hidden />
            <span className="max-sm:sr-only">{t('AI Clip Generator')}</span>
          </Button>
        )}
      </div>
      <TabsContent value="library">
        <ClipGrid filter={{ search, folderId }} onOpen={setOpen} />
      </TabsContent>
      <TabsContent value="analytics">
        <LoadBoundary pending={<Skeleton className="h-96 rounded-xl" />}>
          <ClipAnalyticsDashboard />
        </LoadBoundary>
      </TabsContent>
      <Suspense>{open && <LibraryDialog open={open} onClose={() => setOpen(null)} />}</Suspense>
    </Tabs>
  )
}
