import type { ElementWorkspace } from '@/elements/studio/ElementWorkspace'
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
  signIn: () => leaveForSignIn(),
}))
