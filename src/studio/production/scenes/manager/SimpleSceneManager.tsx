/*
 * Builds the tab in which the host adds, sorts and takes scenes. SimpleSceneManager reloads the
 * library when it mounts and answers for its loading and failed states; past those it shows
 * QuickAdd and SceneList. The two do not know each other: QuickAdd stores through createScene, and
 * the list follows the library live, so a new scene turns up there by itself. Which card is
 * unfolded and whether drafts are listed is kept in SceneList.
 */
import { CircleOff, Clapperboard, FilePen, Plus } from 'lucide-react'
import { useEffect, useState, type FormEvent } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { NewScene } from '@/stage/rules/scenes/scene'
import { useStudio } from '../../../state/useStudio'
import { RowButton } from '../../panel/panelButtons'
import { SortableList } from '../../panel/SortableList'
import { scenesOf } from '../StudioScenes'
import { createScene } from './createScene'
import { SceneCard } from './SceneCard'

/**
 * Makes a scene from a name alone. Submitting the form, by Enter or the plus button, stores it as
 * a finished scene; the second button stores the same name as a draft.
 */
function QuickAdd({
  hasDrafts,
  onCreate,
}: {
  hasDrafts: boolean
  /**
   * Answers whether the scene was stored, which decides if the typed name may go.
   */
  onCreate: (scene: NewScene) => Promise<boolean>
}) {
  const t = useTranslation()
  const [name, setName] = useState('')
  const add = useAction((isDraft: boolean) => onCreate({ name, isDraft }), {
    // A refused scene leaves its name in the field for another try.
    onDone: (isStored) => isStored && setName(''),
  })
  // Shared by both buttons. They are disabled while an add is running, so a double press does not
  // store the name twice.
  const button = { variant: 'outline', className: 'size-9', disabled: !name.trim() || add.isBusy } as const
  function submit(event: FormEvent) {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Trimming only tests whether there is a name; onCreate gets it as typed.
    if (name.trim()) void add.run(false)
  }
  return (
    <form className="flex gap-1.5" onSubmit={submit}>
      <Input
        aria-label={t('Quick scene name...')}
        placeholder={t('Quick scene name...')}
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <RowButton {...button} type="submit" icon={Plus} label={t('Add')} />
      {hasDrafts && (
        <RowButton {...button} icon={FilePen} label={t('Add as draft')} onClick={() => void add.run(true)} />
      )}
    </form>
  )
}

function SceneList() {
  const t = useTranslation()
  const studio = useStudio()
  const { library } = scenesOf(studio)
  const { scenes } = useLive(library)
  const [showsDrafts, setShowsDrafts] = useState(false)
  // One id for the whole list, so unfolding a card folds the one that was open.
  const [unfoldedId, setUnfoldedId] = useState<string | null>(null)
  const { isWebinar } = library.source
  // In a webinar each scene counts as saved, whatever its is_draft says. Elsewhere, five scenes of
  // which two are drafts give three saved and a draft count of 2.
  const saved = scenes.filter(({ is_draft }) => isWebinar || !is_draft)
  const shown = showsDrafts ? scenes : saved
  const drafts = scenes.length - saved.length
  // A fold may come late, when a save ends. If card a reports its fold after the host has unfolded
  // b, current is b's id and stays, so b does not close under the host's hands.
  const unfold = (id: string, isUnfolded: boolean) => {
    if (isUnfolded) setUnfoldedId(id)
    else setUnfoldedId((current) => (current === id ? null : current))
  }
  // The list hands over the ids of the cards it shows. While drafts are hidden their ids are
  // missing, so library.reorder has to cope with a part of the scenes.
  return (
    <div>
      {!isWebinar && (
        <div className="mb-2 flex flex-wrap items-center justify-between text-xs text-muted-foreground">
          {t('{saved} saved • {drafts} draft', { saved: saved.length, drafts })}
          <Button
            variant="ghost"
            size="sm"
            className="-mr-1 px-2"
            onClick={() => setShowsDrafts(!showsDrafts)}
          >
            {showsDrafts ? t('Hide Drafts') : t('Show Drafts ({count})', { count: drafts })}
          </Button>
        </div>
      )}
      {shown.length === 0 && (
        <EmptyState
          icon={Clapperboard}
          className="py-6"
          title={showsDrafts ? t('No scenes yet') : t('No saved scenes yet')}
          message={t('Add your first scene above')}
        />
      )}
      <SortableList
        id="scenes"
        items={shown}
        onReorder={(ordered) => void library.reorder(ordered.map(({ id }) => id))}
      >
        {(scene, handle) => (
          <SceneCard
            scene={scene}
            handle={handle}
            isUnfolded={scene.id === unfoldedId}
            onUnfold={(isUnfolded) => unfold(scene.id, isUnfolded)}
            onOpen={(part) => studio.panels.openDialog('scene', { part, sceneId: scene.id })}
          />
        )}
      </SortableList>
    </div>
  )
}

/** The production panel's tab of scenes: making, ordering and taking them. */
export function SimpleSceneManager() {
  const t = useTranslation()
  const studio = useStudio()
  const { library, applyScene } = scenesOf(studio)
  const status = useLive(library, (lists) => lists.status)
  const hasScene = useLive(studio.room, ({ activeSceneId }) => activeSceneId !== null)
  // Fetches the scenes when the tab opens, and again if the studio's library is another one. The
  // void matters: an effect may return nothing but a cleanup function, and reload returns a
  // promise.
  useEffect(() => void library.reload(), [library])

  if (status === 'loading')
    return (
      <p role="status" className="py-8 text-center text-sm text-muted-foreground">
        {t('Loading scenes...')}
      </p>
    )
  // Trying again calls the same reload as opening the tab, and the live status then replaces this
  // notice.
  if (status === 'failed') {
    return (
      <EmptyState icon={Clapperboard} title={t('The scenes could not be loaded.')}>
        <Button variant="outline" onClick={() => void library.reload()}>
          {t('Try again')}
        </Button>
      </EmptyState>
    )
  }
  // A quick add goes through createScene, so it leads straight to the canvas of the new scene
  // unless a scene dialog is already open. Webinars get no draft button, in keeping with the list,
  // which makes no difference between drafts and others there.
  return (
    <>
      <div className="flex flex-wrap gap-1.5 *:grow">
        <Button onClick={() => studio.panels.openDialog('addScene')}>
          <Plus aria-hidden />
          {t('Add Scene')}
        </Button>
        {hasScene && (
          <Button variant="outline" className="px-3" onClick={() => applyScene(null)}>
            <CircleOff aria-hidden />
            {t('Clear scene')}
          </Button>
        )}
      </div>
      <QuickAdd hasDrafts={!library.source.isWebinar} onCreate={(scene) => createScene(studio, scene)} />
      <SceneList />
    </>
  )
}
