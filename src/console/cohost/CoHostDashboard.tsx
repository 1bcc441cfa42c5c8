/*
 * Lays out the co-host's page around a single call of useCoHostRooms. The same result feeds the
 * four figures at the top, the content of the selected tab and the assistant, so they cannot show
 * different data. While loading, or when the data is not known, the page keeps its frame and puts
 * placeholders in the figures; an error is shown above them and does not replace the page.
 */
import { DoorOpen, Handshake, type LucideIcon, MousePointerClick, Percent, Target } from 'lucide-react'
import { describeFailure } from '@/components/actions/useAction'
import { BackBar } from '@/components/chrome/BackBar'
import { Alert } from '@/components/ui/Alert'
import { Card } from '@/components/ui/Card'
import { PageHeader } from '@/components/ui/PageHeader'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { CoHostAssistantChat } from './CoHostAssistantChat'
import { conversionRate, useCoHostRooms } from './coHostRooms'
import { ActivityTab, AnalyticsTab, OverviewTab, SmartLinksTab } from './coHostTabs'

/**
 * Each `Content` receives the whole result of the hook as its props, so a new tab needs only an
 * entry here and a component that accepts them. The `id` ties a trigger to its content, and
 * 'overview' is the one selected at first. Labels are translated while drawing, because the
 * translate hook cannot be called out here.
 */
const TABS = [
  { id: 'overview', label: text('Overview'), Content: OverviewTab },
  { id: 'links', label: text('My Smart Links'), Content: SmartLinksTab },
  { id: 'activity', label: text('Recent Activity'), Content: ActivityTab },
  { id: 'analytics', label: text('Analytics'), Content: AnalyticsTab },
]

interface StatProps {
  title: string
  /**
   * Text is allowed as well as numbers, for the rate with its percent sign and for the
   * placeholders.
   */
  value: string | number
  icon: LucideIcon
  accent: string
}

/**
 * `icon` is renamed with a capital so that JSX treats it as a component.
 */
const CoHostStatCard = ({ title, value, icon: Icon, accent }: StatProps) => (
  <Card className="flex flex-col justify-between gap-2 p-4">
    <p className="flex items-center justify-between gap-2 text-sm text-muted-foreground">
      {title}
      <Icon aria-hidden className={cn('size-4.5 shrink-0', accent)} />
    </p>
    <p className="text-2xl font-semibold tabular-nums sm:text-3xl">{value}</p>
  </Card>
)

/** The page of somebody who co-hosts other people's rooms: their links, and what those brought. */
export default function CoHostDashboard() {
  const t = useTranslation()
  const state = useCoHostRooms()
  const { rooms, figures, isLoading, isKnown, error } = state
  const { totalClicks, totalConversions } = figures
  // Loading is tested first, so the dots win while a request runs. After that, the dash tells "not
  // known" apart from a real zero: a co-host without clicks sees 0, and one whose figures could
  // not be had sees the dash.
  const loaded = (value: string | number) => {
    if (isLoading) return '...'
    return isKnown ? value : '—'
  }
  // The conversion rate is worked out even while loading, and `loaded` then discards it. The
  // assistant waits for `isKnown` because it takes the figures when it mounts. It gets the first
  // room only, which is undefined for a co-host without rooms; its `coHostData` is optional for
  // that reason.
  return (
    <>
      <BackBar label={t('Back to Dashboard')} />
      <main className="mx-auto flex max-w-page flex-col gap-6 px-4 pt-8 pb-24 sm:px-8">
        <PageHeader
          icon={Handshake}
          title={t('Co-Host Dashboard')}
          subtitle={t('Track your assigned rooms, smart links, and verified attribution totals.')}
        />
        {error && <Alert>{describeFailure(t, error, t('Failed to load co-host dashboard data.'))}</Alert>}
        <div className="grid grid-cols-2 gap-3 lg:grid-cols-4 lg:gap-4">
          <CoHostStatCard
            title={t('Assigned Rooms')}
            value={loaded(rooms.length)}
            icon={DoorOpen}
            accent="text-primary"
          />
          <CoHostStatCard
            title={t('Total Clicks')}
            value={loaded(totalClicks)}
            icon={MousePointerClick}
            accent="text-sky-500"
          />
          <CoHostStatCard
            title={t('Conversions')}
            value={loaded(totalConversions)}
            icon={Target}
            accent="text-success"
          />
          <CoHostStatCard
            title={t('Conversion Rate')}
            value={loaded(`${conversionRate(totalConversions, totalClicks)}%`)}
            icon={Percent}
            accent="text-warning"
          />
        </div>
        <Tabs defaultValue="overview">
          <TabsList>
            {TABS.map(({ id, label }) => (
              <TabsTrigger key={id} value={id}>
                {t(label)}
              </TabsTrigger>
            ))}
          </TabsList>
          {TABS.map(({ id, Content }) => (
            <TabsContent key={id} value={id} className="space-y-4">
              <Content {...state} />
            </TabsContent>
          ))}
        </Tabs>
        {isKnown && <CoHostAssistantChat coHostData={rooms[0]} {...figures} />}
      </main>
    </>
  )
}
