/*
 * Holds what the user typed and the filter made from it, and queries the matching page. Typing
 * reaches the filter after a pause, while folders and pages change it at once; each new filter is
 * a new query key and so a new read. Folders come from their own query, or from the list's answer
 * in an account view.
 */
import { keepPreviousData, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback, useEffect, useState } from 'react'
import { FOLDERS_KEY, useRecordingFolders } from '../folders/recordingFolders'
import type { Recording } from '../record/recording'
import { LIBRARY_KEY, recordingDetailRequest } from '../record/recordingRequests'
import { useRecordingDurationSelfHeal } from '../record/useRecordingDurationSelfHeal'
import {
  type AccountViewVisit,
  fetchLibraryPage,
  type LibraryFilter,
  libraryPollInterval,
} from './libraryPage'

const TYPING_PAUSE_MS = 250
/**
 * One shared array, so renders without recordings pass the same reference to the hook below.
 */
const NONE: readonly Recording[] = []

/** The shown page of the library with its folders, and what chooses it. */
export function useLibrary(accountView?: AccountViewVisit) {
  const cache = useQueryClient()
  const [typed, setTyped] = useState('')
  const [filter, setFilter] = useState<LibraryFilter>({ folderId: null, search: '', page: 1 })
  useEffect(() => {
    const search = typed.trim()
    const timer = setTimeout(
      () => setFilter((now) => (now.search === search ? now : { ...now, search, page: 1 })),
      TYPING_PAUSE_MS,
    )
    return () => clearTimeout(timer)
  }, [typed])

  const list = useQuery({
    queryKey: [...LIBRARY_KEY, accountView?.id, filter],
    queryFn: ({ signal }) => fetchLibraryPage(filter, signal, accountView),
    placeholderData: keepPreviousData,
    // Hosts record in another tab, and come back here for the recording.
    refetchOnWindowFocus: true,
    // An account view does not poll, and neither does a list without data.
    refetchInterval: ({ state }) =>
      !accountView && state.data !== undefined && libraryPollInterval(state.data),
  })
  const ownFolders = useRecordingFolders({ enabled: !accountView })
  // Deleted on another page: its recordings are among all others again.
  const isFolderGone =
    !accountView && filter.folderId && ownFolders.data?.every(({ id }) => id !== filter.folderId)
  // Set during render, so React renders again at once with the corrected filter. The null folder
  // makes the condition false, which ends the loop.
  if (isFolderGone) setFilter({ ...filter, folderId: null, page: 1 })
  // Both keys are prefixes, so cached pages of other filters become stale too.
  const refresh = useCallback(
    () => Promise.all([LIBRARY_KEY, FOLDERS_KEY].map((queryKey) => cache.invalidateQueries({ queryKey }))),
    [cache],
  )
  const onHealed = useCallback(() => void refresh(), [refresh])
  useRecordingDurationSelfHeal((!accountView && list.data?.recordings) || NONE, {
    apiRequest: recordingDetailRequest,
    onHealed,
  })

  return {
    list,
    folders: (accountView ? list.data?.folders : ownFolders.data) ?? [],
    haveFoldersFailed: ownFolders.isError && !ownFolders.data,
    filter,
    typed,
    setTyped,
    // Back to page 1, as the new folder may have fewer pages.
    chooseFolder: (folderId: string | null) => setFilter({ ...filter, folderId, page: 1 }),
    turnTo: (page: number) => setFilter({ ...filter, page }),
    refresh,
  }
}

export type LibraryState = ReturnType<typeof useLibrary>
