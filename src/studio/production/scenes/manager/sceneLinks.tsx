/*
 * Lets the host link a scene with elements and with overlays. Both buttons open the same CheckList
 * but store the ticks differently: elements are a list of ids in the scene, saved as a whole
 * through onSave, whereas overlays are bindings in the scene library, set one by one. The element
 * button therefore keeps its latest list until it is stored, while the overlay button shows what
 * the library holds. useRoomElements supplies the rows of elements and also serves the schedule
 * dialog.
 */
import { Layers, Shapes } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { elementKey } from '@/elements/records/common/elementRecord'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { Scene } from '@/stage/rules/scenes/scene'
import { libraryOf } from '../../../elements/studioLibrary'
import { useStudio } from '../../../state/useStudio'
import { overlaysOf } from '../../overlays/StudioOverlays'
import { RowButton } from '../../panel/panelButtons'
import { scenesOf } from '../StudioScenes'

interface CheckListProps {
  title: string
  none: string
  rows: readonly { id: string; name: string; note?: string; label?: string }[]
  /**
   * Its length is the number in the heading, so an id without a row is counted too.
   */
  checkedIds: readonly string[]
  onCheck: (id: string, isChecked: boolean) => void
}

/**
 * Keeps no ticks itself: a press calls onCheck, and the box changes when checkedIds does.
 * Comparing with true gives onCheck a plain boolean, whatever else the checkbox may report.
 */
function CheckList({ title, none, rows, checkedIds, onCheck }: CheckListProps) {
  return (
    <PopoverContent aria-label={title} className="max-h-80 p-2">
      <p className="flex justify-between px-2 py-1.5 text-sm font-semibold">
        {title}
        <span className="font-normal text-muted-foreground tabular-nums">{checkedIds.length}</span>
      </p>
      {rows.length === 0 && <p className="px-2 py-3 text-sm text-muted-foreground">{none}</p>}
      {rows.map(({ id, name, note, label }) => (
        <label
          key={id}
          className="flex min-h-11 items-center gap-2.5 rounded-lg px-2 text-sm hover:bg-accent"
        >
          <Checkbox
            aria-label={label}
            checked={checkedIds.includes(id)}
            onCheckedChange={(checked) => onCheck(id, checked === true)}
          />
          <span className="flex-1 truncate">{name}</span>
          <span className="text-xs text-muted-foreground capitalize">{note}</span>
        </label>
      ))}
    </PopoverContent>
  )
}

/** The elements of the room's library. This loads the library if needed. */
export function useRoomElements() {
  const { store } = libraryOf(useStudio())
  // The load is only started here; useLive below draws the rows again once the store has them.
  useEffect(() => void store.loaded(), [store])
  // Ticks are compared with the id from elementKey, so the ids stored in a scene must come from it
  // as well.
  return useLive(store).elements.map((element) => ({
    id: elementKey(element),
    name: element.name ?? '',
    type: element.type,
  }))
}

/** Chooses the elements that come on stage with a scene. */
export function SceneElementsButton({
  scene,
  onSave,
}: {
  scene: Scene
  onSave: (ids: string[]) => Promise<boolean>
}) {
  const t = useTranslation()
  const elements = useRoomElements()
  // Further ticks start from this list, because the scene's stored list may not contain the last
  // tick yet.
  const [ticked, setTicked] = useState<string[] | null>(null)
  // Null means that no tick is waiting to be stored. An empty list is a real choice and passes the
  // ??, so unticking the last element shows at once.
  const ids = ticked ?? scene.active_element_ids
  // Gives undefined for an id that the library does not list, for instance before it has loaded.
  const kindOf = (id: string) => elements.find((element) => element.id === id)?.type

  async function check(id: string, isChecked: boolean) {
    // The stage shows one element of each kind.
    const staying = ids.filter((other) => other !== id && !(isChecked && kindOf(other) === kindOf(id)))
    // With poll p1 and timer t1 ticked, ticking poll p2 leaves [t1] and gives [t1, p2]; unticking
    // t1 instead gives [p1]. The id was taken out above, so it cannot stand in the list twice.
    const chosen = isChecked ? [...staying, id] : staying
    setTicked(chosen)
    await onSave(chosen)
    // Compared by identity: if another tick came during the save, its list is a different array
    // and stays until its own save ends. Otherwise the scene's stored list counts again, which
    // also takes back a tick that was refused.
    setTicked((latest) => (latest === chosen ? null : latest))
  }

  // The note is the type in readable form: 'stream_overlays' becomes 'stream overlays'.
  const rows = elements.map(({ id, name, type }) => {
    const shown = name || t('Element')
    return {
      id,
      name: shown,
      note: type.replaceAll('_', ' '),
      label: t('Activate {name} with scene', { name: shown }),
    }
  })
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button variant="outline">
          <Shapes aria-hidden />
          {ids.length === 1 ? t('1 element') : t('{n} elements', { n: ids.length })}
        </Button>
      </PopoverTrigger>
      <CheckList
        title={t('Active Elements')}
        none={t('No elements available')}
        rows={rows}
        checkedIds={ids}
        onCheck={(id, isChecked) => void check(id, isChecked)}
      />
    </Popover>
  )
}

/** Chooses the overlays that come and go with a scene. */
export function SceneOverlaysButton({ scene }: { scene: Scene }) {
  const t = useTranslation()
  const studio = useStudio()
  const { library } = scenesOf(studio)
  const { bindings } = useLive(library)
  const rows = useLive(overlaysOf(studio)).map(({ id, name }) => ({ id, name: name || t('Overlay') }))
  // Goes through the overlays and not the bindings, so a binding whose overlay is not listed is
  // neither ticked nor counted.
  const boundIds = rows
    .map(({ id }) => id)
    .filter((id) => bindings.some(({ sceneId, overlayId }) => sceneId === scene.id && overlayId === id))
  const n = boundIds.length
  return (
    <Popover>
      <PopoverTrigger asChild>
        <RowButton
          icon={Layers}
          label={n === 1 ? t('1 bound overlay') : t('{n} bound overlays', { n })}
          className={n > 0 ? 'text-highlight' : undefined}
        />
      </PopoverTrigger>
      <CheckList
        title={t('Scene overlays')}
        none={t('No overlays available')}
        rows={rows}
        checkedIds={boundIds}
        onCheck={(id, isBound) => void library.setBinding(scene.id, id, isBound)}
      />
    </Popover>
  )
}
