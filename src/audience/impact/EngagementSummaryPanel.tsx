import { useQuery } from '@tanstack/react-query'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { commerceApi } from '@/elements/selling/commerceApi'
import { useTranslation } from '@/lib/language/translate'
import type { ReactionStream } from '../reactions/ReactionStream'
import { CommerceAnalyticsPanel } from './commerce/CommerceAnalyticsPanel'
import { summaryOfAnalytics } from './commerce/commerceSummary'
import { EngagementSections, type ExpandedSections } from './EngagementSections'

/** What the person has chosen in the panel. The page keeps it while the panel is closed. */
export interface ImpactView {
  tab: string
  commerceTab: string
  expanded: ExpandedSections
}

export const FIRST_IMPACT_VIEW: ImpactView = {
  tab: 'engagement',
  commerceTab: 'overview',
  expanded: { engagement: true, actions: true, value: false },
}

interface PanelProps {
  stream: ReactionStream
  roomId: string
  showsSales: boolean
  view: ImpactView
  onViewChange: (change: Partial<ImpactView>) => void
}

/** The start of the key of the query for a room's sales. */
export const ROOM_SALES_KEY = ['room-commerce'] as const

async function loadSummary(roomId: string) {
  const { data } = await commerceApi.getAnalytics({ eventId: roomId })
  if (!data) throw new Error('The answer holds no figures.')
  return summaryOfAnalytics(data)
}

/** Read anew each time it is opened. A load that fails leaves the last figures in place. */
function CommerceTab({ roomId, view, onViewChange }: PanelProps) {
  const { data, isFetching } = useQuery({
    queryKey: [...ROOM_SALES_KEY, roomId],
    queryFn: () => loadSummary(roomId),
    refetchOnMount: 'always',
    refetchOnWindowFocus: false,
    retry: false,
  })
  return (
    <CommerceAnalyticsPanel
      analyticsSummary={data ?? null}
      isLoading={isFetching && !data}
      activeTab={view.commerceTab}
      onActiveTabChange={(commerceTab) => onViewChange({ commerceTab })}
    />
  )
}

/** What a session brings: the audience's reactions and, for the host alone, its sales. */
export function EngagementSummaryPanel(props: PanelProps) {
  const { stream, showsSales, view, onViewChange } = props
  const t = useTranslation()
  return (
    <Tabs
      value={showsSales ? view.tab : 'engagement'}
      onValueChange={(tab) => onViewChange({ tab })}
      className="h-full min-h-0 overflow-y-auto p-3"
    >
      <TabsList className="flex *:grow">
        <TabsTrigger value="engagement">{t('Engagement')}</TabsTrigger>
        {showsSales && <TabsTrigger value="commerce">{t('Commerce')}</TabsTrigger>}
      </TabsList>
      <TabsContent value="engagement" className="mt-3">
        <EngagementSections
          stream={stream}
          expanded={view.expanded}
          onExpandedChange={(expanded) => onViewChange({ expanded })}
        />
      </TabsContent>
      <TabsContent value="commerce" className="mt-3">
        <CommerceTab {...props} />
      </TabsContent>
    </Tabs>
  )
}
