/*
 * Gathers the library, the stage elements and the shared sidebar and dialog state of one studio
 * into the object that the elements panel and its dialogs receive by context.
 */
import { openContracts } from '@/contracts/panel/openContracts'
import type { CreationChoices, ElementWorkspace } from '@/elements/studio/ElementWorkspace'
import { createLiveRecord } from '@/lib/live/Live'
import { leaveForSignIn } from '@/lib/session/leaveForSignIn'
import { studioPart } from '../../state/studioPart'
import { librarySurfaceOf } from '../librarySurface'
import { stageElementsOf } from '../StageElements'
import { libraryOf } from '../studioLibrary'

/** What the elements panel and its dialogs work with on this page. */
export const workspaceOf = studioPart((studio): ElementWorkspace => ({
  ...librarySurfaceOf(studio),
  library: libraryOf(studio),
  stage: stageElementsOf(studio),
  creationChoices: createLiveRecord<CreationChoices>({ folderId: null, brandKitId: null, tone: null }),
  streamTopic: studio.entry.get().sessionName,
  // Folders made from the contracts go through this studio's library.
  openContracts: () => openContracts({ createAssetFolder: libraryOf(studio).folders.create }),
  // The wrapper drops whatever the caller passes, such as a click event.
  signIn: () => leaveForSignIn(),
}))
