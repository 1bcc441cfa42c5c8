import { useEffect, useRef, useState } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { pickElementFolder } from '@/lib/elements/elementFolders'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { translate, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { showToast } from '@/lib/toasts/toast'
import { ElementModals } from '../../editors/router/ElementModals'
import { hasElementEditor } from '../../editors/router/hasElementEditor'
import { SelectField } from '../../editors/shared/controls'
import { FolderCard, keepEscapeInField } from '../../editors/wizard/FolderCard'
import { defaultBrandKit, useBrandKits } from '../../editors/wizard/useBrandKits'
import { folderKey, type LibraryElement } from '../../records/common/elementRecord'
import { revealElement, useElementWorkspace } from '../ElementWorkspace'
import { ElementKindPicker } from './ElementKindPicker'

/** The folder for the new element. There always is one: a room without any gets its first. */
function useTargetFolder(defaultFolderId: string | null) {
  const { store, folders: operations } = useElementWorkspace().library
  const { folders, status } = useLive(store)
  const [chosenId, choose] = useState(defaultFolderId)
  const folder = pickElementFolder(folders, chosenId)
  const hasTried = useRef(false)
  useEffect(() => {
    if (folder || status !== 'ready' || hasTried.current) return
    hasTried.current = true
    void operations.create()
  }, [folder, status, operations])
  return { folders, folderId: folderKey(folder), choose }
}

/** Where a host starts a new element during a session. It is open while it is mounted. */
export function ElementCreationModal({
  defaultFolderId = null,
  onClose,
}: {
  defaultFolderId?: string | null
  onClose: () => void
}) {
  const t = useTranslation()
  const workspace = useElementWorkspace()
  const { library } = workspace
  const withheld = useLive(workspace.withheldKinds)
  const { folders, folderId, choose } = useTargetFolder(defaultFolderId)
  const kits = useBrandKits().data ?? []
  const [chosenKitId, chooseKit] = useState<string>()
  const brandKitId = chosenKitId ?? defaultBrandKit(kits)?.id
  const [kind, setKind] = useState<ElementKind | null>(null)

  async function save(draft: LibraryElement, payload: AnyRecord): Promise<void> {
    const element = await library.elements.save(draft, payload)
    showToast({
      title: translate('{name} created', { name: element.name }),
      description: translate('Saved to your elements.'),
      duration: 4_000,
    })
    revealElement(workspace, element)
    onClose()
  }

  if (kind) {
    const draft = { type: kind, folder_id: folderId }
    return (
      <ElementModals
        kind={kind}
        element={draft}
        folders={folders}
        selectedBrandKitId={brandKitId}
        onCreateFolder={library.folders.create}
        onSave={(payload) => save(draft, payload)}
        onClose={() => setKind(null)}
      />
    )
  }
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        className="max-w-4xl max-sm:p-4"
        overlayClassName="backdrop-blur-sm"
        onEscapeKeyDown={keepEscapeInField}
      >
        <DialogHeader className="gap-0.5">
          <DialogTitle>{t('New element')}</DialogTitle>
          <DialogDescription>{t('What do you want to put on stage?')}</DialogDescription>
        </DialogHeader>
        <ElementKindPicker
          isOffered={(type) => hasElementEditor(type) && !withheld.includes(type)}
          onPick={setKind}
        />
        <div className="grid items-start gap-2 empty:hidden md:auto-cols-fr md:grid-flow-col">
          {folderId && (
            <FolderCard
              folders={folders}
              folderId={folderId}
              isSaving={false}
              onFolderChange={choose}
              onCreateFolder={library.folders.create}
            />
          )}
          {brandKitId && kits.length > 1 && (
            <SelectField
              label={t('Brand kit')}
              className="flex-row items-center gap-3 rounded-xl border bg-muted/40 p-3 whitespace-nowrap"
              value={brandKitId}
              options={kits.map(({ id, name }) => ({ value: id, label: name || t('Untitled') }))}
              onChange={chooseKit}
            />
          )}
        </div>
      </DialogContent>
    </Dialog>
  )
}
