/*
 * Reads a room's library in one request and turns the answer, in which elements lie nested in
 * folder groups, into two flat lists. Each element then refers to its folder by `folder_id` alone.
 */
import { listOf, recordOf } from '@protocol/fields'
import { queryOf } from '@/lib/api/answers'
import { normalizeApiRecord } from '@/lib/api/recordSpellings'
import { requestJson } from '@/lib/api/requestJson'
import { getAuthToken } from '@/lib/session/tokenStore'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import { normalizeStageElement } from '@/realtime/room/records/elements/stageElements'
import {
  elementFolderIdOrNull,
  elementKey,
  type ElementFolder,
  type LibraryElement,
} from '../records/common/elementRecord'

/** The folders and elements of a library. */
export interface LibraryLists {
  folders: readonly ElementFolder[]
  elements: readonly LibraryElement[]
}

/** All that a room can put on stage: its own elements, those of the account, and shared ones. */
export async function fetchRoomElementLibrary(meetingId: string): Promise<LibraryLists> {
  const answer = await requestJson(`/element/all-elements${queryOf({ meetingId })}`, {
    token: getAuthToken(),
    headers: admissionGrantHeaders(meetingId),
  })
  const groups = listOf(normalizeApiRecord(answer.folders)).map(recordOf)
  // Groups marked `system` or `recovered` are left out of the folders, yet their elements are
  // still listed. An element's own folder id wins over the group it came in; without one it takes
  // the group's key, or null in a system group.
  return {
    folders: groups
      .filter(({ system, recovered }) => !system && !recovered)
      .map((folder) => ({ ...folder, id: elementKey(folder), elements: undefined })),
    elements: groups.flatMap((folder) =>
      listOf(folder.elements).map((element) =>
        normalizeStageElement({
          ...recordOf(element),
          folder_id: elementFolderIdOrNull(element) ?? (folder.system ? null : elementKey(folder)),
        }),
      ),
    ),
  }
}
