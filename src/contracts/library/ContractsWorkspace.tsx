/*
 * Shows either the library list or the contract editor, switched by the live state of the
 * workspace's editor. One workspace is made per mount, and the list, the dialogs and the editor
 * all work on it. A request from outside goes through an effect to the editor, which leaves its
 * opening state before the list is hidden. Closing the editor clears the dirty flag, has the
 * copies read again and brings the list back with focus where it was.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Suspense, useEffect, useEffectEvent, useRef, useState } from 'react'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Skeleton } from '@/components/ui/Skeleton'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import type { ContractManagerApi } from '../core/api/createContractManagerApi'
import type { ContractHost } from '../panel/contractHost'
import type { CreateAssetFolder } from '../panel/openContracts'
import { type SendHandlers, ContractWorkspace } from './actions/ContractWorkspace'
import { ContractsLibrary } from './list/ContractsLibrary'
import { useLibraryLists } from './state/useLibraryLists'
import { WorkspaceDialogs } from './WorkspaceDialogs'

/**
 * The named export is handed over as `default`, and the dynamic import loads the editor's code
 * only when it is needed.
 */
const ContractFieldEditor = lazyPage(async () => ({
  default: (await import('../editor/ContractFieldEditor')).ContractFieldEditor,
}))
const ContractCopyEditorLoader = lazyPage(async () => ({
  default: (await import('../editor/ContractCopyEditorLoader')).ContractCopyEditorLoader,
}))

/** Asks for the editor: on a saved template, or on a new contract. Each request is a new object. */
export interface EditorRequest {
  templateId: string | null
}

interface EditorProps {
  host: ContractHost
  createAssetFolder: CreateAssetFolder
  onDirtyChange: (isDirty: boolean) => void
}

function OpenEditor({
  workspace: { api, editor, refreshCopies },
  host,
  createAssetFolder,
  onDirtyChange,
}: EditorProps & { workspace: ContractWorkspace }) {
  const opened = useLive(editor.state)
  const shared = { adapters: api, host, onDirtyChange }
  // Serves cancelling, closing and saving alike. The dirty flag is reset first, because the editor
  // is about to unmount and the host would otherwise go on counting unsaved changes.
  const close = () => {
    onDirtyChange(false)
    editor.close()
    refreshCopies()
  }
  if (opened.at === 'copy')
    return <ContractCopyEditorLoader {...shared} copy={opened.copy} onClose={close} onSaved={close} />
  // Any other state draws nothing, and past this line the type is narrowed so that `opened.loaded`
  // exists.
  if (opened.at !== 'template') return null
  // A new `key` makes React mount a fresh editor, so typed state never carries over from one
  // opened draft to the next.
  return (
    <ContractFieldEditor
      key={opened.key}
      {...shared}
      {...opened.loaded}
      createAssetFolder={createAssetFolder}
      onCancel={close}
    />
  )
}

export interface ContractsWorkspaceProps extends EditorProps, SendHandlers {
  /** Another account needs another workspace: give it a key. */
  adapters: ContractManagerApi
  legacyContracts: readonly unknown[]
  /** On a page it has a heading; a dialog brings its own. */
  inline: boolean
  editorRequest: EditorRequest | null
  onEditorRequestStarted: () => void
}

/** The library of contracts with its dialogs, or the editor in its place. */
export function ContractsWorkspace(props: ContractsWorkspaceProps) {
  const { editorRequest, host, createAssetFolder, onDirtyChange } = props
  const cache = useQueryClient()
  // The initializer counts only on mount: `adapters` passed later are ignored, which is why
  // another account needs another key.
  const [workspace] = useState(() => new ContractWorkspace(props.adapters, cache))
  const { editor } = workspace
  const lists = useLibraryLists(workspace)
  // `start` returns its own cleanup, so unmounting removes the window listeners, stops an opening
  // draft and ends downloads.
  useEffect(() => workspace.start(), [workspace])
  const isRead = lists.read === 'confirmed'
  // A draft that is still 'opening' does not count, so the list stays visible until there is
  // something to edit.
  const isEditing = useLive(editor.state, ({ at }) => at === 'template' || at === 'copy')

  // An effect event sees the newest `lists` and props without being a dependency; otherwise each
  // change of the lists would start the same request again.
  const startRequest = useEffectEvent(({ templateId }: EditorRequest) => {
    // The owner should drop the request on this call: one that is still passed when `isRead`
    // changes is started a second time.
    props.onEditorRequestStarted()
    if (templateId) void editor.openDraft(templateId, lists)
    else editor.newDraft()
  })
  useEffect(() => {
    // A saved template waits for confirmed lists, since `openDraft` is given them; the effect runs
    // again once `isRead` turns true. A new contract starts at once.
    if (editorRequest && (isRead || !editorRequest.templateId)) startRequest(editorRequest)
  }, [editorRequest, isRead])

  // After the editor, keyboards go on from where they left the list.
  const lastFocused = useRef<HTMLElement>(null)
  // Runs after the commit that unhides the list, as a hidden element cannot take focus. On first
  // mount the ref is still null and nothing happens.
  useEffect(() => {
    if (!isEditing) lastFocused.current?.focus()
  }, [isEditing])

  return (
    <>
      {/* The list stays mounted, with its search and its unfolded groups. */}
      <div hidden={isEditing} onFocusCapture={({ target }) => (lastFocused.current = target)}>
        <ContractsLibrary
          workspace={workspace}
          lists={lists}
          legacyContracts={props.legacyContracts}
          hasHeading={props.inline}
          onSend={props.onSend}
          onResumeEmailDraft={props.onResumeEmailDraft}
        />
      </div>
      {isEditing && (
        <div className={props.inline ? 'h-[calc(100dvh-13rem)] min-h-140' : 'h-full min-h-120'}>
          <LoadBoundary pending={<Skeleton className="h-full rounded-xl" />}>
            <OpenEditor {...{ workspace, host, createAssetFolder, onDirtyChange }} />
          </LoadBoundary>
        </div>
      )}
      <Suspense>
        <WorkspaceDialogs workspace={workspace} timeZone={host.timeZone} />
      </Suspense>
    </>
  )
}
