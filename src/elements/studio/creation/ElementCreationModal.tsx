/*
 * Lets a host start an element in two ways that share one target folder and one brand kit. While
 * no kind is picked, the composer is shown and a described request goes to createWithWendro;
 * picking a kind swaps the composer for that kind's editor, whose save is handled here. Folder,
 * tone, brand kit and unsent text are written to creationChoices as they change, so they survive
 * the closing of the dialog and the next one starts from them.
 */
import { useEffect, useRef, useState } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { pickElementFolder } from '@/lib/elements/elementFolders'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { translate, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { toast } from '@/lib/toasts/toast'
import { ElementModals } from '../../editors/router/ElementModals'
import { hasElementEditor } from '../../editors/router/hasElementEditor'
import { defaultBrandKit, useBrandKits } from '../../editors/wizard/useBrandKits'
import { ElementFolderDialog } from '../../folders/ElementFolderDialog'
import { folderKey, type ElementFolder, type LibraryElement } from '../../records/common/elementRecord'
import { WendroComposer, type WendroComposerProps } from '../../wendro/composer/WendroComposer'
import { revealElement, useElementWorkspace } from '../ElementWorkspace'
import { createWithWendro, POLLS_OFF, sendToContracts } from './createWithWendro'

/** The folder for the new element. There always is one: a room without any gets its first. */
function useTargetFolder(defaultFolderId: string | null) {
  const { library, creationChoices } = useElementWorkspace()
  const { store, folders: operations } = library
  const { folders, status } = useLive(store)
  // The folder the dialog was opened for wins over the remembered one. The stored choice is read
  // once, because useState uses this value only on the first render.
  const [chosenId, setChosenId] = useState(defaultFolderId ?? creationChoices.get().folderId)
  const folder = pickElementFolder(folders, chosenId)
  // A ref, because the effect can run again while there is still no folder, for example when the
  // status changes, and a second run would create another one.
  const hasTried = useRef(false)
  useEffect(() => {
    // Before the status is ready, an empty list may only mean that the folders have not arrived
    // yet.
    if (folder || status !== 'ready' || hasTried.current) return
    hasTried.current = true
    void operations.create()
  }, [folder, status, operations])
  function choose(folderId: string) {
    setChosenId(folderId)
    creationChoices.patch({ folderId })
  }
  return { folders, folderId: folderKey(folder), choose }
}

/** Here the host describes an element in words, or picks its kind. */
function ComposerDialog({
  onClose,
  ...props
}: Pick<WendroComposerProps, 'folders' | 'onSelectFolder' | 'onNewType'> & {
  selectedFolderId: string
  onClose: () => void
}) {
  const t = useTranslation()
  const workspace = useElementWorkspace()
  const { library, creationChoices } = workspace
  const withheld = useLive(workspace.withheldKinds)
  const tone = useLive(creationChoices, (choices) => choices.tone)
  const { brandKits, brandKit } = useChosenBrandKit()
  // Read once and not subscribed to: onDraft below writes the text back to the same field, so a
  // live value would feed the composer its own typing as a new seed.
  const [seed] = useState(() => creationChoices.get().unsent)
  const [isGenerating, setGenerating] = useState(false)
  const [isNamingFolder, setNamingFolder] = useState(false)

  const generate: WendroComposerProps['onGenerate'] = (prompt, intent, choice) => {
    setGenerating(true)
    const order = { prompt, intent, ...choice, brandKit, folderId: props.selectedFolderId }
    // The busy state ends in finally, because createWithWendro resolves to false for a refused or
    // failed request and the composer must become usable again in each case.
    return createWithWendro(workspace, order).finally(() => setGenerating(false))
  }

  async function createFolder(fields: ElementFolder): Promise<void> {
    const folder = await library.folders.create(fields)
    // Without a folder the naming dialog stays open, so the host can try again with the same name.
    if (!folder) return
    props.onSelectFolder(folderKey(folder))
    setNamingFolder(false)
  }

  return (
    <Dialog open onOpenChange={onClose}>
      {/* Held at the top, so that the box stays in place when hints come and go. */}
      <DialogContent
        className="mt-(--top) max-h-[calc(100dvh-var(--top)-1rem)] max-w-4xl gap-4 [--top:1rem] max-sm:p-4 sm:[--top:max(1rem,50dvh-24rem)]"
        overlayClassName="backdrop-blur-sm"
      >
        <DialogHeader className="gap-0.5">
          <DialogTitle>{t('New element')}</DialogTitle>
          <DialogDescription>
            {t('Describe it and Stream Wendro puts it on stage, or pick a type.')}{' '}
            {withheld.includes('poll') && t(POLLS_OFF)}
          </DialogDescription>
        </DialogHeader>
        <WendroComposer
          {...props}
          forceExpanded
          remixSeed={seed}
          onDraft={(unsent) => creationChoices.patch({ unsent })}
          generating={isGenerating}
          tone={tone}
          brandKits={brandKits}
          selectedBrandKitId={brandKit?.id}
          isOffered={(kind) =>
            !withheld.includes(kind) &&
            (kind === 'contract' ? !!workspace.openContracts : hasElementEditor(kind))
          }
          onGenerate={generate}
          setTone={(chosen) => creationChoices.patch({ tone: chosen })}
          onSelectBrandKit={(brandKitId) => creationChoices.patch({ brandKitId })}
          onCreateFolder={() => setNamingFolder(true)}
        />
        {isNamingFolder && (
          <ElementFolderDialog folder={null} onSave={createFolder} onClose={() => setNamingFolder(false)} />
        )}
      </DialogContent>
    </Dialog>
  )
}

/**
 * Both the composer and the hand-made path call this, and both read the same stored id, so they
 * agree on the kit without passing it along.
 */
function useChosenBrandKit() {
  const brandKits = useBrandKits().data ?? []
  const chosenId = useLive(useElementWorkspace().creationChoices, (choices) => choices.brandKitId)
  // An id that is no longer in the list, or none at all, falls back to the default kit. While the
  // kits load, the list is empty.
  return { brandKits, brandKit: brandKits.find(({ id }) => id === chosenId) ?? defaultBrandKit(brandKits) }
}

/** Where a host starts a new element during a session. It is open while it is mounted. */
export function ElementCreationModal({
  defaultFolderId = null,
  onClose,
}: {
  defaultFolderId?: string | null
  onClose: () => void
}) {
  const workspace = useElementWorkspace()
  const { library, creationChoices } = workspace
  const { folders, folderId, choose } = useTargetFolder(defaultFolderId)
  const { brandKit } = useChosenBrandKit()
  // Null means the composer is shown. Closing an editor sets it back to null, which returns the
  // host to the composer rather than closing the whole dialog.
  const [kind, setKind] = useState<ElementKind | null>(null)

  async function save(draft: LibraryElement, payload: AnyRecord): Promise<void> {
    // If this rejects, nothing below runs: the editor stays open and the unsent request is kept.
    const element = await library.elements.save(draft, payload)
    toast(translate('{name} created', { name: element.name }), {
      description: translate('Saved to your elements.'),
      duration: 4_000,
    })
    revealElement(workspace, element)
    // An element now exists, so the text left in the composer is dropped and the next dialog
    // starts empty.
    creationChoices.patch({ unsent: null })
    onClose()
  }

  if (kind) {
    // The draft has no id, just a kind and the folder that is current at this render. The same
    // object goes to the editor and to save.
    const draft = { type: kind, folder_id: folderId }
    return (
      <ElementModals
        kind={kind}
        element={draft}
        folders={folders}
        selectedBrandKitId={brandKit?.id}
        onCreateFolder={library.folders.create}
        onSave={(payload) => save(draft, payload)}
        onClose={() => setKind(null)}
      />
    )
  }
  return (
    <ComposerDialog
      folders={folders}
      selectedFolderId={folderId}
      onSelectFolder={choose}
      onNewType={(picked) => (picked === 'contract' ? sendToContracts(workspace) : setKind(picked))}
      onClose={onClose}
    />
  )
}
