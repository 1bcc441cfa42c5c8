/*
 * Draws an element's card in the panel, with its grip, its main button, a pencil and a menu. What
 * the card shows comes from two live sources: the library's folders decide whether it can be
 * edited, and the stage decides whether it is active or only previewed. Pressing the main button
 * changes the stage, and the card follows when the stage reports back. Only renaming is state of
 * the card itself; it swaps the main button for a text field until that field loses the focus.
 */
import type { DraggableProvidedDragHandleProps } from '@hello-pangea/dnd'
import { Eye, GripVertical, Pencil, Star } from 'lucide-react'
import { useState, type CSSProperties } from 'react'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { canEditElementInFolder, isSharedElement } from '@/lib/elements/elementFolders'
import { getElementKindColor } from '@/lib/elements/elementKindColors'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { hasElementEditor } from '../../editors/router/hasElementEditor'
import { sameElementRecord, type LibraryElement } from '../../records/common/elementRecord'
import { getElementKindMeta } from '../../records/common/kindCatalog'
import { ElementKindTile } from '../ElementKindTile'
import { useElementWorkspace } from '../ElementWorkspace'
import { ElementMenu } from './ElementMenu'
import { readOnlyMark } from './readOnlyWords'

const PENDING = { label: text('Pending Signature'), className: 'text-warning' }
/**
 * The keys are unknown because the status comes from the element's free data. A status that is not
 * listed finds nothing, and the card then shows the kind alone.
 */
const CONTRACT_STATUSES = new Map<unknown, { label: string; className: string }>([
  ['completed', { label: text('Fully Executed'), className: 'text-success' }],
  ['pending', PENDING],
  ['signed', PENDING],
])

/** The handle by which a row is dragged; a blank of its width where it cannot be. */
export function Grip({
  handle,
  label,
  title,
}: {
  handle?: DraggableProvidedDragHandleProps | null
  label: string
  title?: string
}) {
  // Holds the grip's width, so that rows with and without one line up.
  if (!handle) return <span className="w-4 shrink-0" />
  return (
    <span
      {...handle}
      aria-label={label}
      title={title}
      className="element-row-tool focus-ring grid w-4 shrink-0 place-items-center self-stretch rounded text-muted-foreground"
    >
      <GripVertical aria-hidden className="size-3.5" />
    </span>
  )
}

/**
 * Every way out leads through blur, so `onDone` is called from one place: Enter and Escape merely
 * take the focus away, and a press elsewhere does so by itself. The field keeps its own text, and
 * the parent hears of it only at the end.
 */
function RenameField({ name = '', onDone }: { name?: string; onDone: (name: string) => void }) {
  const t = useTranslation()
  return (
    <Input
      // oxlint-disable-next-line jsx-a11y/no-autofocus -- a press has just opened the field
      autoFocus
      aria-label={t('Rename')}
      defaultValue={name}
      maxLength={200}
      className="my-2 h-8 min-w-0 flex-1"
      onFocus={({ target }) => target.select()}
      onBlur={({ target }) => onDone(target.value)}
      onKeyDown={({ key, currentTarget: field }) => {
        // Must come before the blur below, which hands over whatever the field holds. Escape
        // therefore ends with the old name, and `onDone` is still called.
        if (key === 'Escape') field.value = name
        if (key === 'Enter' || key === 'Escape') field.blur()
      }}
    />
  )
}

function CardWords({
  element,
  mark,
  isPreviewOnly,
}: {
  element: LibraryElement
  mark: string | null
  isPreviewOnly: boolean
}) {
  const t = useTranslation()
  // False for other kinds and undefined for an unlisted status; either way no status is drawn.
  const status = element.type === 'contract' && CONTRACT_STATUSES.get(element.data?.status)
  return (
    <span className="flex min-w-0 flex-1 flex-col text-xs text-muted-foreground">
      <span
        title={element.name}
        className="line-clamp-2 text-sm leading-tight font-medium text-foreground wrap-anywhere"
      >
        {element.name || t('Untitled')}
      </span>
      <span className="mt-0.5">
        {t(getElementKindMeta(element.type).label)}
        {status && <span className={status.className}> · {t(status.label)}</span>}
      </span>
      {mark && <span>{t(mark)}</span>}
      {isPreviewOnly && (
        <span className="flex items-center gap-1 font-medium text-warning">
          <Eye aria-hidden className="size-3" />
          {t('Preview only')}
        </span>
      )}
      {element.fileAccessUnavailable && (
        <span className="text-destructive">
          {t('File access removed. Ask the owner to share it again, or delete this element.')}
        </span>
      )}
    </span>
  )
}

interface StudioElementCardProps {
  element: LibraryElement
  dragHandleProps?: DraggableProvidedDragHandleProps | null
  isDragging?: boolean
}

/** An element of the panel. A press puts it on stage, and the next one takes it off. */
export function StudioElementCard({ element, dragHandleProps, isDragging }: StudioElementCardProps) {
  const t = useTranslation()
  const { library, stage, dialog } = useElementWorkspace()
  const { access } = library.store.source
  const folders = useLive(library.store, (state) => state.folders)
  // Has three outcomes: undefined when the element is not on stage, true when it is there only as
  // a preview, and false when it is there for real. Testing it for truth alone would mistake a
  // live element for one that is off stage, hence the comparison with undefined below.
  const isStaged = useLive(
    stage,
    (shown) => shown.find((one) => sameElementRecord(one.element, element))?.isStaged,
  )
  const [isRenaming, setRenaming] = useState(false)
  const { type } = element
  const isActive = isStaged !== undefined
  // A prompter is only ever shown to hosts, so it is never marked as a preview.
  const isPreviewOnly = !!isStaged && type !== 'prompter'
  // Both are needed: editor access to the library, and a right to this element that depends on the
  // folders. That is why the card follows the folders.
  const isEditable = access === 'editor' && canEditElementInFolder(element, folders)
  const isShared = isSharedElement(element, folders)
  // Undefined for a kind without an editor. The pencil is then left out, and the menu receives the
  // same undefined.
  const onEdit = hasElementEditor(type)
    ? () => dialog.set({ name: 'edit', element: { ...element, type } })
    : undefined
  // Closes the field at once without waiting for the save. After Escape this runs too, with the
  // unchanged name.
  const rename = (name: string) => {
    setRenaming(false)
    void library.elements.rename(element, name)
  }
  // The cast is needed because CSSProperties knows no custom properties. A preview takes the amber
  // accent in place of its kind's colour.
  const accent = { '--card-accent': isPreviewOnly ? '#fbbf24' : getElementKindColor(type) } as CSSProperties
  // A press on an active card takes it off whether it is live or a preview. Lost file access
  // disables the main button and the pencil but not the menu. The pencil is left out for an
  // element with a shared source, and while the name is being edited.
  return (
    <div
      className="element-card element-row group"
      data-active={isActive || undefined}
      data-staged={isPreviewOnly || undefined}
      data-dragging={isDragging || undefined}
      style={accent}
    >
      <Grip handle={dragHandleProps} label={t('Drag to reorder {name}', { name: element.name })} />
      {isRenaming ? (
        <RenameField name={element.name} onDone={rename} />
      ) : (
        <button
          type="button"
          aria-pressed={isActive}
          disabled={element.fileAccessUnavailable}
          onClick={() => (isActive ? void stage.deactivateElement(element) : stage.activateElement(element))}
          className="focus-ring flex min-h-12 min-w-0 flex-1 items-center gap-2.5 rounded-lg py-2 text-left"
        >
          <ElementKindTile kind={type} isActive={isActive} />
          <CardWords
            element={element}
            mark={isEditable ? null : readOnlyMark(access, isShared)}
            isPreviewOnly={isPreviewOnly}
          />
          {element.is_favorite && (
            <Star aria-label={t('Favorite')} className="size-3.5 shrink-0 fill-current text-warning" />
          )}
        </button>
      )}
      {isEditable && onEdit && !element.sharedSourceElementId && !isRenaming && (
        <Button
          variant="ghost"
          size="icon"
          title={t('Edit element')}
          disabled={element.fileAccessUnavailable}
          className="element-row-tool h-8 w-7 text-muted-foreground"
          onClick={onEdit}
        >
          <Pencil aria-hidden className="size-3.5" />
        </Button>
      )}
      <ElementMenu {...{ element, isEditable, isShared, onEdit }} onRename={() => setRenaming(true)} />
    </div>
  )
}
