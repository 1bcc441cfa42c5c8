/*
 * Mounts the library's dialogs with the same kind of workspace context that the sidebar's panel
 * gets.
 */
import { useEffect } from 'react'
import { ElementWorkspaceContext } from '@/elements/studio/ElementWorkspace'
import { LibraryDialogs } from '@/elements/studio/LibraryDialogs'
import { useStudio } from '../../state/useStudio'
import { workspaceOf } from './workspaceOf'

/** The library's dialogs; they open with or without the sidebar. */
export default function StudioLibraryDialogs() {
  const workspace = workspaceOf(useStudio())
  // Asks for the library on mount, even if the sidebar was never opened. The void keeps the result
  // from being taken for an effect cleanup.
  useEffect(() => void workspace.library.store.loaded(), [workspace])
  return (
    <ElementWorkspaceContext value={workspace}>
      <LibraryDialogs />
    </ElementWorkspaceContext>
  )
}
