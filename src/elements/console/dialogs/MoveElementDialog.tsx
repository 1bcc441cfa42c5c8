/*
 * Lets the user choose a folder for one or more elements and hands its id to onMove. The dialog
 * does not move or copy anything itself; mode changes just its wording and which folder is chosen
 * at the start. The choice is local until it is confirmed. From then on useAction tracks the call,
 * and its isBusy blocks the footer buttons and the closing of the dialog.
 */
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { FolderChoice } from '../../folders/ElementFolderChooser'
import {
  elementKey,
  folderKey,
  type ElementFolder,
  type LibraryElement,
} from '../../records/common/elementRecord'
import { folderOfElement, libraryRecordName } from '../state/viewItems'

const MAX_NAMES = 4

interface MoveProps {
  elements: readonly LibraryElement[]
  folders: readonly ElementFolder[]
  mode?: 'move' | 'copy'
  /** The caller closes the dialog once the elements are moved. */
  onMove: (folderId: string) => Promise<void>
  onClose: () => void
}

function NameChips({ elements }: Pick<MoveProps, 'elements'>) {
  const t = useTranslation()
  // What is left after the chips with names. With 6 elements it is 2 and a chip says "+2 more";
  // with 3 elements it is -1 and that chip is left out.
  const count = elements.length - MAX_NAMES
  return (
    <div className="flex flex-wrap gap-1.5">
      {elements.slice(0, MAX_NAMES).map((element) => (
        <Badge key={elementKey(element)} variant="secondary">
          <span className="truncate">{libraryRecordName(element) || t('Untitled element')}</span>
        </Badge>
      ))}
      {count > 0 && <Badge variant="outline">{t('+{count} more', { count })}</Badge>}
    </div>
  )
}

/** Asks for the folder that elements are moved or copied to. It is open while it is mounted. */
export function MoveElementDialog({ elements, folders, mode = 'move', onMove, onClose }: MoveProps) {
  const t = useTranslation()
  const count = elements.length
  // Set for exactly one element. It picks the singular wording and leaves out the chips, since the
  // description names the element. An empty list counts as plural.
  const single = count === 1 ? elements[0] : undefined
  // Moving a single element starts on the folder it is in, so that its row is marked; confirming
  // without another choice passes that same folder to onMove. A copy, or several elements, has no
  // folder to start from. The value is computed on mount only, so new elements in a mounted dialog
  // would not reset the choice.
  const [chosenId, choose] = useState(
    single && mode === 'move' ? folderKey(folderOfElement(folders, single)) : '',
  )
  // While isBusy is set, the dialog cannot be dismissed and onMove cannot be started again. The
  // folder rows can still be pressed, but this does not affect the running call, which got its id
  // when the button was pressed.
  const { run, isBusy } = useAction(onMove)
  const singleLabel = mode === 'copy' ? t('Copy Element') : t('Move Element')
  return (
    <TitledDialog
      title={single ? singleLabel : t('Move Elements')}
      description={
        single
          ? t('Choose a folder for {name}.', { name: libraryRecordName(single) || t('this element') })
          : t('Choose a folder for {count} selected elements.', { count })
      }
      onClose={() => isBusy || onClose()}
      closeLabel={mode === 'copy' ? t('Close copy element') : t('Close move element')}
      className="flex max-h-[min(560px,100dvh-2rem)] max-w-md flex-col gap-4"
    >
      {!single && <NameChips elements={elements} />}
      <div className="-m-1 flex flex-col gap-1.5 overflow-y-auto p-1">
        {folders.length === 0 && (
          <p className="py-4 text-center text-sm text-muted-foreground">
            {t('Create a folder before moving or copying elements.')}
          </p>
        )}
        {folders.map((folder) => (
          <FolderChoice
            key={folderKey(folder)}
            folder={folder}
            isCurrent={folderKey(folder) === chosenId}
            onClick={() => choose(folderKey(folder))}
          />
        ))}
      </div>
      <DialogFooter>
        <Button variant="outline" disabled={isBusy} onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button disabled={!chosenId || isBusy} onClick={() => void run(chosenId)}>
          {single ? singleLabel : t('Move {count} Elements', { count })}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
