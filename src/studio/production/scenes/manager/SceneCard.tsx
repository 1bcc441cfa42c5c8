/*
 * Draws one scene of the host's list as a card, with buttons to take, preview, edit and delete it.
 * Whether the card is unfolded is decided by the list, which passes isUnfolded in and hears of
 * changes through onUnfold, while the form belongs to the card. The name field in the card's row
 * and the fields of SceneDetails below share that one form, so a save folds the card only when
 * none of them has the focus or unsent text. What is on screen or in preview is read live from the
 * room and from previewId, not kept here.
 */
import { Clapperboard, Eye, LayoutTemplate, Play, SlidersHorizontal, Trash2 } from 'lucide-react'
import type { KeyboardEvent, ReactNode } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Input } from '@/components/ui/Input'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import type { Scene } from '@/stage/rules/scenes/scene'
import { useStudio } from '../../../state/useStudio'
import { RowButton } from '../../panel/panelButtons'
import { hasOverlays } from '../../panel/productionFeatures'
import { layoutLabelOf } from '../sceneChoices'
import { ScenePicture } from '../ScenePicture'
import { scenesOf } from '../StudioScenes'
import { SceneDetails } from './SceneDetails'
import { SceneOverlaysButton } from './sceneLinks'
import { useSceneDetails, type SceneDetailsForm } from './useSceneDetails'

/**
 * Takes the place of the name's button while the card is unfolded. Leaving the field saves it
 * through the form's onBlur; Enter and Escape both work by causing that blur.
 */
function NameField({ scene, form, onFold }: { scene: Scene; form: SceneDetailsForm; onFold: () => void }) {
  const t = useTranslation()
  // A blank name reads as the stored one, so leaving the field empty saves nothing. Other text
  // passes untrimmed.
  const read = (typed: string) => (typed.trim() ? typed : scene.name)
  function finish({ key, currentTarget: input }: KeyboardEvent<HTMLInputElement>) {
    if (key !== 'Enter' && key !== 'Escape') return
    // With the stored name back before the blur, onBlur finds no difference: it drops the name
    // from the unsent fields and saves nothing.
    if (key === 'Escape') input.value = scene.name
    // The blur handlers run within this call. The field's own starts the save, and the card's
    // watchFocus then notes that the focus is gone, so the save may fold the card when it ends.
    input.blur()
    // A changed name leaves the folding to its save, which keeps the card open if the name is
    // refused. An unchanged name starts no save, so the fold has to come from here.
    if (read(input.value) === scene.name) onFold()
  }
  return (
    <Input
      aria-label={t('Scene Name')}
      className="mr-2 flex-1"
      {...form.typedField('name', read)}
      onKeyDown={finish}
    />
  )
}

interface SceneCardProps {
  scene: Scene
  /**
   * Made by the SortableList around the cards; the card only gives it a place in its row.
   */
  handle: ReactNode
  isUnfolded: boolean
  onUnfold: (isUnfolded: boolean) => void
  onOpen: (dialog: 'canvas' | 'schedule') => void
}

/** One scene of the list. A press on its picture or its name puts it on screen. */
export function SceneCard({ scene, handle, isUnfolded, onUnfold, onOpen }: SceneCardProps) {
  const t = useTranslation()
  const studio = useStudio()
  const { library, previewId, applyScene } = scenesOf(studio)
  const { id, name } = scene
  const isOnScreen = useLive(studio.room, ({ activeSceneId }) => activeSceneId === id)
  const isInPreview = useLive(previewId) === id
  // Held by the card and not by SceneDetails, because the name field needs the same record of
  // focus and unsent text. It also outlasts a fold, as the card stays mounted.
  const form = useSceneDetails(
    scene,
    (changes) => library.update(id, changes),
    () => onUnfold(false),
  )
  const take = () => applyScene(id)

  async function remove() {
    if (
      await confirmDialog({
        title: text('Delete this scene?'),
        subject: name,
        confirmLabel: text('Delete'),
        tone: 'danger',
        icon: 'trash',
      })
    )
      await library.remove(id)
  }

  // The name's button is out of the tab order, since the picture's button offers the keyboard the
  // same action. The form's watchFocus sits on the article, the one element around both the name
  // field and the details. Pressing the eye of the scene that is already in preview sets previewId
  // to null and so ends the preview.
  return (
    <article
      aria-label={name}
      className={cn(
        'rounded-xl border bg-card',
        isInPreview && 'border-success ring ring-success',
        isOnScreen && 'border-destructive ring ring-destructive',
      )}
      {...form.watchFocus}
    >
      <button
        type="button"
        aria-label={t('Take {name}', { name })}
        className="group focus-ring relative block w-full rounded-xl p-1.5 pb-0"
        onClick={take}
      >
        <ScenePicture scene={scene} />
        <span className="absolute inset-0 m-auto grid size-11 place-items-center rounded-full bg-black/65 text-white opacity-0 transition-opacity group-hover:opacity-100 group-focus-visible:opacity-100">
          <Play aria-hidden className="size-5 fill-current" />
        </span>
      </button>
      <div className="flex h-12 items-center gap-1.5 px-1">
        {handle}
        <span
          className="grid size-6 shrink-0 place-items-center rounded-md text-white"
          style={{ backgroundColor: scene.color }}
        >
          <Clapperboard aria-hidden className="size-3.5" />
        </span>
        {isUnfolded ? (
          <NameField scene={scene} form={form} onFold={() => onUnfold(false)} />
        ) : (
          <button
            type="button"
            tabIndex={-1}
            title={name}
            className="min-w-0 flex-1 pl-0.5 text-left"
            onClick={take}
          >
            <span className="block truncate text-sm leading-tight font-semibold">{name}</span>
            <span className="block truncate text-xs text-muted-foreground">{t(layoutLabelOf(scene))}</span>
          </button>
        )}
        {isOnScreen && (
          <Badge variant="destructive" className="mr-1">
            {t('On screen')}
          </Badge>
        )}
      </div>
      <div className="flex flex-wrap items-center justify-end gap-0.5 px-1.5 pb-1.5">
        <span className="mr-auto flex gap-1 pl-1">
          {scene.sessionKind === 'studio' && scene.is_draft && <Badge variant="warning">{t('Draft')}</Badge>}
          {scene.sessionKind === 'studio' && scene.scheduled_transition?.enabled && (
            <Badge variant="secondary">{t('Auto')}</Badge>
          )}
        </span>
        <RowButton
          icon={Eye}
          label={t('Preview scene')}
          aria-pressed={isInPreview}
          className="aria-pressed:text-success"
          onClick={() => previewId.set(isInPreview ? null : id)}
        />
        {hasOverlays() && <SceneOverlaysButton scene={scene} />}
        <RowButton icon={LayoutTemplate} label={t('Edit scene canvas')} onClick={() => onOpen('canvas')} />
        <RowButton
          icon={SlidersHorizontal}
          label={t('Edit scene details')}
          aria-expanded={isUnfolded}
          onClick={() => onUnfold(!isUnfolded)}
        />
        <RowButton
          icon={Trash2}
          label={t('Delete scene')}
          className="hover:text-destructive"
          onClick={() => void remove()}
        />
      </div>
      {isUnfolded && <SceneDetails scene={scene} form={form} onSchedule={() => onOpen('schedule')} />}
    </article>
  )
}
