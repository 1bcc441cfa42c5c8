/*
 * Chooses between the template designer and the classic editor of a kind, and gives both the same
 * guarded save and close. A save first settles the folder, then hands the payload to the caller's
 * `onSave`; a failure in either step is logged, shown once and thrown on to the editor. The
 * starting value is worked out once per mount, while the lock and a folder found for a new element
 * live in refs, so they last from one try to the next.
 */
import { useRef, useState } from 'react'
import { idText, type AnyRecord } from '@protocol/fields'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { elementRecordId } from '@/lib/elements/elementFolders'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { translateErrorMessage } from '@/lib/language/errorText'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import {
  elementRecordIdOrNull,
  type ElementFolder,
  type LibraryElement,
} from '../../records/common/elementRecord'
import { resolveElementSaveFolder } from '../../records/common/folderRules'
import { isDesignerElement } from '../../records/designed/liveElementDesign'
import { shouldOpenTemplateDesigner, startingFolderOf, startingValueOf } from './editorStart'
import { EditorFailed, EditorPending } from './EditorStates'
import type { CreateFolder } from './ElementEditorProps'
import { ELEMENT_EDITORS, TEMPLATE_DESIGNER } from './elementEditors'
import { isReported, markReported } from './reportedErrors'

const FAILURES = {
  save: {
    log: '[ElementModals] save failed:',
    title: text('Could not save element'),
    advice: text('Something went wrong. Your changes are still here - please try again.'),
  },
  folder: {
    log: '[ElementModals] designer folder fallback failed:',
    title: text('Could not create a folder for this element'),
    advice: text('Please try again.'),
  },
}

/**
 * Takes the texts first and returns a handler for `.catch`. Its `never` result leaves the type of
 * the awaited promise as it was.
 */
const failWith =
  ({ log, title, advice }: { log: string; title: string; advice: string }) =>
  (error: unknown): never => {
    logger.error(log, error)
    // An error that was already reported is still logged, but gets no second toast.
    if (!isReported(error)) {
      const reason = translateErrorMessage(translate, error instanceof Error ? error.message : '')
      toast.error(translate(title), { description: reason || translate(advice) })
    }
    // Thrown again so that the editor's own `onSave` rejects and it can tell a failed save from a
    // stored one.
    throw markReported(error)
  }

export interface ElementModalsProps {
  kind: ElementKind
  /** A stored element, a draft with some of `data`, `name` and `folder_id`, or null for a blank one. */
  element: LibraryElement | null
  folders: readonly ElementFolder[]
  selectedBrandKitId?: string | null
  /** Stores the editor's flat payload. The caller closes the editor once that has worked. */
  onSave: (payload: AnyRecord) => Promise<unknown>
  onClose: () => void
  onCreateFolder?: CreateFolder
}

/** Runs one save at a time, finds a folder for it, and keeps the editor open meanwhile. */
function useGuardedSave(
  { element, folders, onSave, onClose, onCreateFolder }: ElementModalsProps,
  folderId: string | null,
) {
  const [isSaving, setSaving] = useState(false)
  // A ref, because two presses before the next render would both still read `isSaving` as false.
  const guard = useRef(false)
  // A second try after a failed save must not make a second folder.
  const foundFolderId = useRef<string | null>(null)

  async function folderFor(payload: AnyRecord): Promise<string | null> {
    const named = idText(payload.folder_id) || idText(payload.folderId) || folderId
    // A stored element without a folder stays without one; only a new element goes on to have a
    // folder found or made.
    if (named || elementRecordIdOrNull(element)) return named
    // A null result is not remembered, so the next try looks for a folder again.
    foundFolderId.current ??= await resolveElementSaveFolder({ folders, onCreateFolder }).catch(
      failWith(FAILURES.folder),
    )
    return foundFolderId.current
  }

  async function save(edited: object): Promise<void> {
    if (guard.current) return
    guard.current = true
    setSaving(true)
    try {
      const payload = edited as AnyRecord
      // The folder is awaited before `onSave` is called. When that fails, nothing is stored and
      // only the folder's toast appears, since this `catch` belongs to the promise of `onSave`.
      await onSave({ ...payload, folder_id: await folderFor(payload) }).catch(failWith(FAILURES.save))
    } finally {
      guard.current = false
      setSaving(false)
    }
  }

  // Closing is ignored during a save, so the edits are still there if it fails.
  return { isSaving, onSave: save, onClose: () => (guard.current ? undefined : onClose()) }
}

/** Opens an element in the editor of its kind. It is open while it is mounted; give it a key for each edit. */
export function ElementModals(props: ElementModalsProps) {
  const { kind, element, folders, selectedBrandKitId: brandKitId = null, onCreateFolder } = props
  const folder = startingFolderOf(element, folders)
  // Later changes of the props do not reach this value, which is why each edit needs its own key.
  const [value] = useState(() => startingValueOf({ kind, element, folder, brandKitId }))
  const [wantsClassic, setWantsClassic] = useState(false)
  const shared = { ...useGuardedSave(props, elementRecordId(folder) || null), initialBrandKitId: brandKitId }
  const Editor = ELEMENT_EDITORS[kind]
  const Designer = !wantsClassic && shouldOpenTemplateDesigner(kind, element) && TEMPLATE_DESIGNER
  // Undefined hides the way to the classic editor: either the kind has none, or the element was
  // designed.
  const onUseClassic = Editor && !isDesignerElement(element) ? () => setWantsClassic(true) : undefined
  const failed = <EditorFailed onClose={props.onClose} />

  // Called as a function and not used as a component: a component defined here would be a new type
  // on each render, and the open editor would lose its state.
  function draw() {
    if (Designer) return <Designer {...shared} type={kind} element={element} onUseClassic={onUseClassic} />
    if (!Editor) return failed
    return (
      <Editor
        {...shared}
        {...{ kind, value, folders, onCreateFolder }}
        elementId={elementRecordIdOrNull(element)}
        currentFolder={folder}
      />
    )
  }
  return (
    <PartBoundary id="element-editor" pending={<EditorPending />} failed={failed}>
      {draw()}
    </PartBoundary>
  )
}
