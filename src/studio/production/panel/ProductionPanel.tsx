/*
 * Draws the production features as tabs, as far as the build and the person's role allow them.
 * Each entry of the tab table carries its own check and its own component, so the panel filters
 * the table once by role and draws both the triggers and the contents from the result. The first
 * tab that remains is the one open at the start.
 */
import { Clapperboard, Layers, Volume2 } from 'lucide-react'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { text, useTranslation } from '@/lib/language/translate'
import { useStudioRole } from '../../state/useStudio'
import { StageOverlaysManager } from '../overlays/StageOverlaysManager'
import { SimpleSceneManager } from '../scenes/manager/SimpleSceneManager'
import { AISoundsSection } from '../sounds/AISoundsSection'
import { hasOverlays, hasScenes, hasSceneSounds } from './productionFeatures'

/**
 * The tip about binding overlays points to the Scenes tab, so it appears only under the same check
 * that shows that tab. Others get a general sentence.
 */
function OverlaysTab() {
  const t = useTranslation()
  return (
    <>
      <p className="text-xs text-muted-foreground">
        {hasScenes(useStudioRole())
          ? t('Tip: bind overlays to specific scenes from the Scenes tab for automatic show/hide.')
          : t('Manage overlays that can appear during live events and recordings.')}
      </p>
      <StageOverlaysManager />
    </>
  )
}

/**
 * The order here is the order of the tabs and decides which one opens first. Each id joins a
 * trigger to its content. The labels are translated only when drawn, by t(label).
 */
const TABS = [
  { id: 'scenes', label: text('Scenes'), Icon: Clapperboard, Part: SimpleSceneManager, isShown: hasScenes },
  { id: 'overlays', label: text('Overlays'), Icon: Layers, Part: OverlaysTab, isShown: hasOverlays },
  { id: 'audio', label: text('Audio'), Icon: Volume2, Part: AISoundsSection, isShown: hasSceneSounds },
]

/** The sidebar's section for running a show: one tab for each of its features that is switched on. */
export default function ProductionPanel() {
  const t = useTranslation()
  const role = useStudioRole()
  // For a guest co-host the scenes check fails, so with the other two features built in, the tabs
  // are overlays and audio, and overlays opens first. With no tab left, the default is undefined.
  const tabs = TABS.filter(({ isShown }) => isShown(role))
  return (
    <Tabs defaultValue={tabs[0]?.id} className="px-3 pb-3">
      <TabsList className="flex">
        {tabs.map(({ id, label, Icon }) => (
          <TabsTrigger key={id} value={id} className="min-w-0 flex-1 px-1 text-xs">
            <Icon aria-hidden className="size-3.5" />
            <span className="truncate">{t(label)}</span>
          </TabsTrigger>
        ))}
      </TabsList>
      {tabs.map(({ id, Part }) => (
        <TabsContent key={id} value={id} tabIndex={-1} className="mt-3 flex flex-col gap-3 empty:hidden">
          <Part />
        </TabsContent>
      ))}
    </Tabs>
  )
}
