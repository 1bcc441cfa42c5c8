/*
 * Lets a user arrange the boxes of one scene in a dialog and save them together. The editor holds
 * a working copy of the list and the id of the selected box; the canvas, layer buttons, form and
 * add buttons read or change these through props and callbacks. Nothing is handed to `onSave`
 * until the user saves, when the working copy is normalized and laid over the scene's current
 * canvas. Leaving passes a check for unsaved changes first.
 */
import { LayoutTemplate, Lock } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/components/ui/Dialog'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { Spinner } from '@/components/ui/Spinner'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { useTranslation } from '@/lib/language/translate'
import type { Scene } from '@/stage/rules/scenes/scene'
import {
  newSceneCanvasItem,
  normalizeSceneCanvasItems,
  SCENE_CANVAS_ITEM_TYPES,
  type SceneCanvasItem,
} from '@/stage/rules/scenes/sceneCanvas'
import { SCENE_STARTERS } from '../templates/sceneStarters'
import { canvasSignature } from './canvasGeometry'
import { CanvasItemFields } from './CanvasItemFields'
import { canvasLookOf } from './canvasLooks'
import { EditableCanvas } from './EditableCanvas'

type Items = readonly SceneCanvasItem[]

/**
 * Sorts a copy, lowest `z` first; boxes with an equal `z` keep their list order.
 */
const backToFront = (items: Items) => items.toSorted((one, other) => one.z - other.z)

/**
 * Changes only the `z` of the items. Their order in the list decides which camera each one shows.
 */
function restack(items: Items, moved: SceneCanvasItem, to: 'front' | 'back'): Items {
  // Compared by identity, so `moved` has to be the very object from `items`, not a copy.
  const others = backToFront(items).filter((item) => item !== moved)
  const stack = to === 'front' ? [...others, moved] : [moved, ...others]
  // Numbers the boxes anew from 0 without gaps. With a, b, c at 0, 1, 2, bringing a to the front
  // stacks b, c, a: a gets 2, b 0 and c 1, and the list still reads a, b, c.
  return items.map((item) => ({ ...item, z: stack.indexOf(item) }))
}

function AddButtons({
  onAdd,
  onReplace,
}: {
  onAdd: (type: string) => void
  /**
   * Takes the place of the whole list; a template is not added to the boxes already there.
   */
  onReplace: (items: Items) => void
}) {
  const t = useTranslation()
  return (
    <div role="group" aria-label={t('Add a box')} className="grid grid-cols-2 gap-2 sm:grid-cols-4">
      {SCENE_CANVAS_ITEM_TYPES.map(({ type, label }) => {
        const { Icon } = canvasLookOf(type)
        return (
          <Button key={type} variant="outline" size="sm" onClick={() => onAdd(type)}>
            <Icon aria-hidden />
            <span className="truncate">{t(label)}</span>
          </Button>
        )
      })}
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            variant="ghost"
            size="sm"
            className="col-span-full justify-self-start text-muted-foreground"
          >
            <LayoutTemplate aria-hidden />
            {t('Start from a template')}
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start">
          {SCENE_STARTERS.map(({ id, name, icon: Icon, scene_canvas }) => (
            <DropdownMenuItem key={id} onSelect={() => onReplace(scene_canvas)}>
              <Icon aria-hidden />
              {t(name)}
            </DropdownMenuItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  )
}

/**
 * Buttons for the boxes in list order, not in stacking order. Locked boxes can be selected here
 * too, which the canvas refuses, so that they can be unlocked in the form.
 */
function Layers({
  items,
  selectedId,
  onSelect,
}: {
  items: Items
  selectedId?: string
  onSelect: (id: string) => void
}) {
  const t = useTranslation()
  return (
    <div role="group" aria-label={t('Boxes')} className="flex flex-wrap gap-1.5">
      {items.map(({ id, label, locked }) => (
        <Button
          key={id}
          variant="outline"
          size="sm"
          aria-pressed={id === selectedId}
          className="rounded-full aria-pressed:border-highlight/70 aria-pressed:bg-primary/15"
          onClick={() => onSelect(id)}
        >
          {locked && <Lock aria-hidden className="size-3" />}
          <span className="truncate">{label}</span>
        </Button>
      ))}
    </div>
  )
}

interface SceneCanvasEditorProps {
  scene: Scene
  /** The caller closes the editor after saving. After a failure it stays open. */
  onSave: (changes: Pick<Scene, 'scene_canvas'>) => Promise<void>
  onClose: () => void
}

/** The dialog in which the boxes of one scene are arranged. */
export function SceneCanvasEditor({ scene, onSave, onClose }: SceneCanvasEditorProps) {
  const t = useTranslation()
  // The canvas as it was on opening. State without a setter keeps it even if `scene` changes
  // meanwhile, since both saving and the check for unsaved work need this starting point.
  const [opened] = useState<Items>(scene.scene_canvas)
  const [items, setItems] = useState(opened)
  const [selectedId, select] = useState(items[0]?.id)
  // Looked up on each render, so it is the current object of the list, as the comparisons by
  // identity in `restack`, in removing and in `EditableCanvas` require. Once its box is removed it
  // is undefined, and a hint replaces the form.
  const selected = items.find(({ id }) => id === selectedId)
  // Updates from the latest list, since several pointer moves may arrive before the next render.
  const change = (id: string, changes: Partial<SceneCanvasItem>) =>
    setItems((all) => all.map((item) => (item.id === id ? { ...item, ...changes } : item)))

  function add(type: string) {
    // The second argument counts the boxes of this type already there: 2 for a third camera.
    const item = newSceneCanvasItem(type, items.filter((other) => other.type === type).length)
    setItems([...items, item])
    select(item.id)
  }

  const save = useAction(() => {
    const edited = normalizeSceneCanvasItems(items)
    // A colleague may have moved other boxes meanwhile.
    return onSave({ scene_canvas: [...layEditsOver<Items>(scene.scene_canvas, edited, opened)] })
  })
  // Signatures compare normalized content, so a box moved from x 20 to 30 and back to 20 counts as
  // unchanged.
  const leave = useUnsavedWork(canvasSignature(items) !== canvasSignature(opened))
  // Cancel and the dialog's own closing both come through here, so neither skips the check.
  const close = () => void leave(onClose)

  // The `key` on the form makes React build it anew for another box, so no field state is carried
  // over. An empty canvas cannot be saved.
  return (
    <Dialog open onOpenChange={close}>
      <DialogContent className="flex max-w-6xl flex-col overflow-hidden max-sm:p-4">
        <DialogHeader>
          <DialogTitle className="truncate">{scene.name}</DialogTitle>
          <DialogDescription>
            {t('Drag the boxes into place, or move them with the arrow keys.')}
          </DialogDescription>
        </DialogHeader>
        <div className="-m-2 grid min-h-0 gap-6 overflow-y-auto p-2 lg:grid-cols-[minmax(0,1fr)_18rem]">
          <div className="flex min-w-0 flex-col gap-4">
            <EditableCanvas
              items={items}
              selected={selected}
              backgroundUrl={scene.background_url}
              onSelect={select}
              onChange={change}
            />
            <AddButtons onAdd={add} onReplace={setItems} />
          </div>
          <div className="flex min-w-0 flex-col gap-4 lg:-m-1 lg:overflow-y-auto lg:p-1 lg:contain-size">
            <Layers items={items} selectedId={selectedId} onSelect={select} />
            {selected ? (
              <CanvasItemFields
                key={selected.id}
                item={selected}
                onChange={(changes) => change(selected.id, changes)}
                onStack={(to) => setItems(restack(items, selected, to))}
                onRemove={() => setItems(items.filter((item) => item !== selected))}
              />
            ) : (
              <p className="text-sm text-muted-foreground">
                {items.length > 0 ? t('Select a box to edit it.') : t('A scene needs at least one box.')}
              </p>
            )}
          </div>
        </div>
        <DialogFooter>
          <Button variant="outline" onClick={close}>
            {t('Cancel')}
          </Button>
          <Button disabled={save.isBusy || items.length === 0} onClick={() => void save.run()}>
            {save.isBusy && <Spinner />}
            {t('Save canvas')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
