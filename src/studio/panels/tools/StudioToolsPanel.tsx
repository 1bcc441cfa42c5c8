/*
 * Builds the Tools tab as a column of cards, some of which depend on the person's role. The
 * assistant's card looks up its own tab in the panel registry and vanishes when that tab is absent
 * or hidden, so it can't lead nowhere. The breakout rooms and the chat insights are mounted only
 * for those who can manage, while the whiteboard's card sorts out its rights itself.
 */
import { Bot, ChevronRight } from 'lucide-react'
import { OxaNameTag, OxaOrb } from '@/assistant/face/OxaOrb'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { createLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { PANELS } from '../../places/panels'
import type { PanelTabState } from '../../places/Place'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { BreakoutsCard } from './BreakoutsCard'
import { ChatInsights } from './ChatInsights'
import { WhiteboardCard } from './WhiteboardCard'

/**
 * Stands in for a tab without state of its own, so that the hook below has something to follow on
 * each render. It lives outside the component to stay the same object between renders.
 */
const NO_TAB_STATE = createLive<PanelTabState>({})

/** Leads to the assistant's tab, where this person has one. */
function AssistantCard() {
  const t = useTranslation()
  const studio = useStudio()
  const role = useStudioRole()
  // A tab that defines no isShown counts as shown, because undefined falls through to true; one
  // that returns false is dropped.
  const tab = PANELS.find(({ id, isShown }) => id === 'oxa' && (isShown?.(role) ?? true))
  const { isHidden } = useLive(tab?.tabStateOf?.(studio) ?? NO_TAB_STATE)
  // This return must stay below the hooks, since React needs them called in the same order on each
  // render.
  if (!tab || isHidden) return null
  return (
    <button
      type="button"
      className="focus-ring flex items-center gap-3 rounded-xl border border-primary/40 bg-primary/10 p-3 text-left text-sm transition-colors hover:bg-primary/20"
      onClick={() => studio.panels.openPanel('oxa')}
    >
      <OxaOrb size={36} />
      <span className="min-w-0 flex-1">
        <OxaNameTag />
        <span className="block text-xs text-muted-foreground">
          {t('Takes notes and helps you run the room')}
        </span>
      </span>
      <ChevronRight aria-hidden className="size-4 text-muted-foreground" />
    </button>
  )
}

/**
 * Purely a notice: it has no handler and reads no state, so it looks the same for every role.
 */
function AgentsCard() {
  const t = useTranslation()
  return (
    <section className="flex items-center gap-3 rounded-xl border border-dashed p-3 text-muted-foreground">
      <span className="grid size-9 shrink-0 place-items-center rounded-lg bg-muted">
        <Bot aria-hidden className="size-4.5" />
      </span>
      <div className="min-w-0 flex-1">
        <h3 className="text-sm font-semibold">{t('AI Agents')}</h3>
        <p className="text-xs">{t('Virtual assistants')}</p>
      </div>
      <Badge variant="outline">{t('Coming Soon')}</Badge>
    </section>
  )
}

/** The Tools tab: one card for each of the room's extra tools, and under them what the chat tells its hosts. */
export default function StudioToolsPanel() {
  const { canManage } = useStudioRole()
  return (
    <div className="flex flex-col gap-3 overflow-y-auto p-3">
      <AssistantCard />
      <WhiteboardCard />
      {canManage && <BreakoutsCard />}
      <AgentsCard />
      {canManage && <ChatInsights />}
    </div>
  )
}
