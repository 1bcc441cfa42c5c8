/*
 * Shows the library screen: the folder rail, the search field with the total, the cards of one
 * page, and the pager. `useLibrary` owns the filter and the query; choosing a folder, typing or
 * turning a page changes the filter, and the list that comes back is drawn here. One sharing
 * dialog serves all cards, which open it through `onOpenSharing`. Changes made in a card, in the
 * rail or in the dialog end in the same `refresh`, which reads recordings and folders again. An
 * account visit swaps the source of the list and may add view-only links.
 */
import { Film, FolderOpen, SearchX } from 'lucide-react'
import { useRef, useState } from 'react'
import { describeFailure } from '@/components/actions/useAction'
import { PageTurner } from '@/components/tables/PageTurner'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { PageHeader } from '@/components/ui/PageHeader'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { SearchField } from '@/components/ui/SearchField'
import { Skeleton } from '@/components/ui/Skeleton'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useAuth } from '@/lib/session/AuthProvider'
import { FolderRail } from '../folders/FolderRail'
import type { Recording } from '../record/recording'
import { RecordingSharingDialog } from '../sharing/settings/RecordingSharingDialog'
import { saveSharing } from '../sharing/settings/saveSharing'
import type { AccountViewVisit, LibraryPage } from './libraryPage'
import { RecordingCard } from './RecordingCard'
import { type LibraryState, useLibrary } from './useLibrary'

export interface RecordingsLibraryProps {
  /** The screen around it brings the heading. */
  embedded?: boolean
  /**
   * When set, the list is read through this visit instead of the user's own session, and the cards
   * drop their links to the recording page.
   */
  accountView?: AccountViewVisit
}

/** In place of the cards: they are loading, could not be loaded, or there are none. */
function NoCards({ library: { list, filter } }: { library: LibraryState }) {
  const t = useTranslation()
  // Pending holds only until there is something to show; a later page or filter keeps the previous
  // list as a placeholder, so the skeletons don't return on each change.
  if (list.isPending) return [0, 1, 2, 3].map((place) => <Skeleton key={place} className="h-32 rounded-xl" />)
  if (list.isError) {
    return (
      <Card className="py-6">
        <NoticePanel
          severity="error"
          title={t('Could not load your recordings')}
          message={describeFailure(t, list.error)}
        >
          <Button variant="outline" disabled={list.isFetching} onClick={() => void list.refetch()}>
            {t('Try again')}
          </Button>
        </NoticePanel>
      </Card>
    )
  }
  const inFolder = {
    icon: FolderOpen,
    title: t('This folder is empty'),
    message: t('Move recordings here from their menu.'),
  }
  const searched = { icon: SearchX, title: t('No recordings found'), message: t('Try another name or room.') }
  const none = {
    icon: Film,
    title: t('No recordings yet'),
    message: t('Record a meeting or webinar, and it appears here to watch, share and download.'),
  }
  // A search outranks the folder: with both set and no match, the advice is about the search, not
  // about moving recordings into the folder.
  const unsearched = filter.folderId ? inFolder : none
  return (
    <EmptyState className="rounded-xl border border-dashed" {...(filter.search ? searched : unsearched)} />
  )
}

function Pager({ page, totalPages, onTurn }: LibraryPage['pagination'] & { onTurn: (page: number) => void }) {
  const t = useTranslation()
  if (totalPages <= 1) return null
  // An undefined handler marks the end of the pages: on page 1 of 3 only `onNext` is given, on
  // page 3 of 3 only `onBack`.
  return (
    <PageTurner
      label={t('Pages')}
      position={t('Page {page} of {pages}', { page, pages: totalPages })}
      onBack={page > 1 ? () => onTurn(page - 1) : undefined}
      onNext={page < totalPages ? () => onTurn(page + 1) : undefined}
    />
  )
}

/** The sharing dialog follows the list's newest copy of its recording, and keeps the last when that leaves the page. */
function useSharingDialog({ list, refresh }: LibraryState) {
  // Closing only lowers `isOpen` and keeps the recording, so the dialog stays mounted with its
  // content. It is null until the first opening.
  const [dialog, setDialog] = useState<{ isOpen: boolean; recording: Recording } | null>(null)
  const listed = list.data?.recordings.find(({ id }) => id === dialog?.recording.id)
  // The listed copy wins only once it has a share token. `copyCardLink` can open the dialog with a
  // token it has just obtained, while the list still holds the recording without one; taking the
  // listed copy then would lose the link. A recording that has left the page also falls back to
  // the copy the dialog was opened with.
  const recording = listed?.share_token ? listed : dialog?.recording
  // The list is read again whether saving worked or not, and the dialog still receives the
  // outcome, since `finally` passes it on.
  return {
    open: (opened: Recording) => setDialog({ isOpen: true, recording: opened }),
    dialog: dialog && recording && (
      <RecordingSharingDialog
        isOpen={dialog.isOpen}
        recording={recording}
        onClose={() => setDialog({ ...dialog, isOpen: false })}
        onSave={(form) => saveSharing(recording, form).finally(() => void refresh())}
      />
    ),
  }
}

/** A host's recordings, a page at a time, by folder and search. */
export function RecordingsLibrary({ embedded = false, accountView }: RecordingsLibraryProps) {
  const t = useTranslation()
  const library = useLibrary(accountView)
  const { list, folders, filter, refresh } = library
  const sharing = useSharingDialog(library)
  const top = useRef<HTMLDivElement>(null)
  const { user } = useAuth()
  // Before the first answer there is no data, so the cards are an empty array and the pager is
  // left out.
  const { recordings = [], pagination } = list.data ?? {}
  const total = pagination?.total ?? 0
  // Team members see the recordings of the workspace's owner, who alone sorts them.
  const maySort = !accountView && (!user?.teamMemberId || folders.length > 0)
  const reread = () => void refresh()
  // Stays undefined unless the visit brings `copyViewOnlyLink`, and the cards then show their
  // plain row of actions. Both callbacks reread the list, whose fetching state serves as the
  // refreshing flag.
  const viewOnlyLinks = accountView?.copyViewOnlyLink && {
    copyViewOnlyLink: accountView.copyViewOnlyLink,
    onShareUpdated: reread,
    onRefreshEligibility: reread,
    isRefreshing: list.isFetching,
  }
  function turnTo(page: number) {
    library.turnTo(page)
    // With `nearest`, nothing scrolls while the search row is already in view; from the bottom of
    // a long page it brings the reader back up to it.
    top.current?.scrollIntoView({ block: 'nearest' })
  }

  // A failure to load folders is reported only while the list itself has not failed, so one outage
  // does not show two messages. The list is dimmed while it still shows the previous filter's
  // cards. Rows outside the viewport skip rendering through `content-visibility`; the intrinsic
  // size of 8rem stands in for their height until they have been drawn once, which keeps the
  // scroll bar steady. Without `onChanged` the rail gets no way to report changes.
  return (
    <div className="@container flex flex-col gap-6">
      {!embedded && <PageHeader icon={Film} title={t('Recordings')} />}
      {library.haveFoldersFailed && !list.isError && (
        <ReadFailure message={t('Your folders could not be loaded.')} onRetry={refresh} />
      )}
      <div className="grid grid-cols-1 items-start gap-4 @4xl:grid-cols-[13rem_minmax(0,1fr)] @4xl:gap-6">
        <FolderRail
          folders={folders}
          chosenId={filter.folderId}
          onChoose={library.chooseFolder}
          onChanged={maySort ? refresh : undefined}
        />
        <div className="@container flex flex-col gap-3">
          <div ref={top} className="flex scroll-m-6 items-center justify-between gap-4">
            <SearchField
              className="max-w-sm flex-1"
              placeholder={t('Search recordings...')}
              value={library.typed}
              onChange={library.setTyped}
            />
            <p aria-live="polite" className="shrink-0 text-sm text-muted-foreground tabular-nums">
              {total > 0 &&
                (total === 1
                  ? t('1 recording')
                  : t('{count} recordings', { count: total.toLocaleString(getIntlLocale()) }))}
            </p>
          </div>
          {recordings.length === 0 && <NoCards library={library} />}
          <ul
            className={cn(
              'flex flex-col gap-3 transition-opacity empty:hidden',
              list.isPlaceholderData && 'opacity-60',
            )}
          >
            {recordings.map((recording) => (
              <li key={recording.id} className="[contain-intrinsic-size:auto_8rem] [content-visibility:auto]">
                <RecordingCard
                  recording={recording}
                  folders={folders}
                  isAccountView={accountView !== undefined}
                  viewOnlyLinks={viewOnlyLinks}
                  onOpenSharing={sharing.open}
                  onChanged={refresh}
                />
              </li>
            ))}
          </ul>
          {pagination && <Pager {...pagination} onTurn={turnTo} />}
        </div>
      </div>
      {sharing.dialog}
    </div>
  )
}
