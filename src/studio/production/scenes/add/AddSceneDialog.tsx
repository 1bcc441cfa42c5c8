/*
 * Lets a host search ready-made scenes or packs, pick one, name it and hand it to the owner. The
 * open tab selects an entry of one table, from which the list, the filters and the wording all
 * come. Tab, search and category narrow the cards; a click on a card sets the choice, and the
 * choice brings up the form with the name. Nothing is stored here: confirming passes a renamed
 * copy to the matching callback and closes the dialog.
 */
import { SearchX } from 'lucide-react'
import { useState, type FormEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogTitle } from '@/components/ui/Dialog'
import { EmptyState } from '@/components/ui/EmptyState'
import { SearchField } from '@/components/ui/SearchField'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation, type Translate } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { matchesSearch } from '@/lib/matchesSearch'
import { SCENE_PACK_CATEGORIES, SCENE_PACKS, type ScenePack } from '../templates/scenePacks'
import { SCENE_STARTER_CATEGORIES, SCENE_STARTERS, type SceneStarter } from '../templates/sceneStarters'
import { PackCard, StarterCard } from './templateCards'

type Template = SceneStarter | ScenePack

/**
 * Both entries need the same keys, because the dialog reads them through one variable without
 * asking which tab is open. A new tab needs an entry here, and isPack must still be able to tell
 * its templates apart.
 */
const TABS = {
  starters: {
    label: text('Scene Starters'),
    templates: SCENE_STARTERS,
    categories: SCENE_STARTER_CATEGORIES,
    columns: 'sm:grid-cols-2 lg:grid-cols-3',
    search: text('Search scene starters...'),
    none: text('No scene starters match that search.'),
    name: text('Scene Name'),
    nameHint: text('Enter scene name...'),
    confirm: text('Save Scene'),
  },
  packs: {
    label: text('Scene Packs'),
    templates: SCENE_PACKS,
    categories: SCENE_PACK_CATEGORIES,
    columns: 'md:grid-cols-2',
    search: text('Search scene packs...'),
    none: text('No scene packs match that search.'),
    name: text('Pack Name'),
    nameHint: text('Enter pack name...'),
    confirm: text('Add Pack'),
  },
}

/**
 * Tells the two kinds apart by their shape and not by the open tab, and narrows the type for the
 * code that follows. A starter must therefore never get a field called scenes.
 */
const isPack = (template: Template) => 'scenes' in template

/**
 * A pack is also found by the names of its scenes, not just by its own name and description.
 */
function matches(t: Translate, template: Template, search: string): boolean {
  const words = [
    template.name,
    template.description,
    ...(isPack(template) ? template.scenes.map(({ name }) => name) : []),
  ]
  // The words are translated first, so the search works on what the host reads on the cards.
  return matchesSearch(search, ...words.map((sentence) => t(sentence)))
}

interface AddSceneDialogProps {
  onSelectTemplate: (starter: SceneStarter) => void
  onSelectPack: (pack: ScenePack) => void
  /**
   * Blocks the confirm button for starters as well as packs while a pack is being added.
   */
  isCreatingPack: boolean
  /**
   * Called on cancel, on dismissal and right after confirming.
   */
  onClose: () => void
}

/** Where a host picks and names a ready-made scene, or the scenes of a whole show. */
export function AddSceneDialog({
  onSelectTemplate,
  onSelectPack,
  isCreatingPack,
  onClose,
}: AddSceneDialogProps) {
  const t = useTranslation()
  const [tabId, setTabId] = useState<keyof typeof TABS>('starters')
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState('all')
  // The template stays the untouched original from the table, while the name is the editable copy.
  // Null means that nothing is picked, and then there is no form.
  const [choice, setChoice] = useState<{ template: Template; name: string } | null>(null)
  const tab = TABS[tabId]
  // The category passes if it is either 'all' or the template's own. For a template of category
  // 'a', the filters 'all' and 'a' let it through and 'b' does not. A choice stays in the form
  // even when a new filter hides its card.
  const listed = tab.templates.filter(
    (template) => ['all', template.category].includes(category) && matches(t, template, search),
  )

  // Each tab has its own categories, so a filter kept from the other tab could match nothing, and
  // a kept choice would sit under the wrong labels. The search text is kept, so that it applies to
  // both tabs in turn.
  function openTab(id: string) {
    setTabId(id as keyof typeof TABS)
    setCategory('all')
    setChoice(null)
  }

  function confirm(event: FormEvent) {
    // Stops the browser from submitting the form itself, which would load the page anew.
    event.preventDefault()
    if (!choice) return
    const { template, name } = choice
    // The spread makes a copy, so the shared template tables keep their names. A pack's new name
    // leaves the names of its scenes alone. A starter goes out with an empty description in place
    // of the one on its card.
    if (isPack(template)) onSelectPack({ ...template, name: name.trim() })
    else onSelectTemplate({ ...template, name, description: '' })
    // The dialog doesn't wait for the callbacks, so the owner has to report how the saving went.
    onClose()
  }

  function drawCard(template: Template) {
    // The props that both kinds of card share. A category without an entry in the tab's list gives
    // an empty label.
    const card = {
      category: t(tab.categories.find(({ id }) => id === template.category)?.label ?? ''),
      isChosen: template === choice?.template,
      // Fills in the translated name as a suggestion. Picking any card, even the same one again,
      // replaces what was typed. Because the template object itself is stored, the comparison
      // above recognises the chosen card, also after the name is edited.
      onChoose: () => setChoice({ template, name: t(template.name) }),
    }
    return isPack(template) ? (
      <PackCard key={template.id} template={template} {...card} />
    ) : (
      <StarterCard key={template.id} template={template} {...card} />
    )
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        aria-describedby={undefined}
        className="flex h-200 max-w-5xl flex-col gap-4 overflow-hidden max-sm:p-4"
      >
        <DialogTitle>{t('Add Scene')}</DialogTitle>
        <Tabs value={tabId} onValueChange={openTab} className="flex min-h-0 flex-1 flex-col gap-3">
          <div className="flex flex-wrap gap-3">
            <TabsList className="max-sm:w-full max-sm:*:flex-1">
              {Object.entries(TABS).map(([id, { label }]) => (
                <TabsTrigger key={id} value={id}>
                  {t(label)}
                </TabsTrigger>
              ))}
            </TabsList>
            <SearchField
              placeholder={t(tab.search)}
              className="flex-1 basis-56"
              value={search}
              onChange={setSearch}
            />
          </div>
          <div className="-m-1 flex shrink-0 gap-1.5 overflow-x-auto p-1 [scrollbar-width:none]">
            {tab.categories.map(({ id, label }) => (
              <Button
                key={id}
                variant="outline"
                size="sm"
                aria-pressed={id === category}
                className="rounded-full aria-pressed:border-highlight/70 aria-pressed:bg-primary/15"
                onClick={() => setCategory(id)}
              >
                {t(label)}
              </Button>
            ))}
          </div>
          <TabsContent
            key={tabId}
            value={tabId}
            tabIndex={-1}
            className="-mx-1 mt-0 min-h-0 flex-1 overflow-y-auto p-1"
          >
            <div className={cn('grid grid-cols-1 gap-3', tab.columns)}>{listed.map(drawCard)}</div>
            {listed.length === 0 && <EmptyState icon={SearchX} title={t(tab.none)} />}
          </TabsContent>
        </Tabs>
        {choice && (
          <form className="flex flex-wrap items-end justify-end gap-2 border-t pt-4" onSubmit={confirm}>
            <TextField
              label={t(tab.name)}
              placeholder={t(tab.nameHint)}
              className="flex-1 basis-64"
              value={choice.name}
              onChange={(name) => setChoice({ ...choice, name })}
            />
            <Button type="button" variant="outline" onClick={onClose}>
              {t('Cancel')}
            </Button>
            <Button disabled={!choice.name.trim() || isCreatingPack}>
              {isCreatingPack ? t('Adding...') : t(tab.confirm)}
            </Button>
            {isPack(choice.template) && (
              <p className="basis-full text-xs text-muted-foreground">
                {t('Adds {n} ordered scenes. You can rename, reorder, and edit each scene after creation.', {
                  n: choice.template.scenes.length,
                })}
              </p>
            )}
          </form>
        )}
      </DialogContent>
    </Dialog>
  )
}
