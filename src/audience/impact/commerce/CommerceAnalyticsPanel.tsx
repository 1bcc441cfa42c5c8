/*
 * Frames a room's sales with a heading, a badge for the state of the data, four tabs and an
 * optional footer. A null summary is swapped for the empty one, and a separate flag travels with
 * it to the tabs, so they can tell missing figures from real zeros. While loading, a spinner takes
 * the place of the whole panel.
 */
import { Download, ExternalLink } from 'lucide-react'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { text, useTranslation } from '@/lib/language/translate'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import { type CommerceSummary, normalizeCommerceSummary } from './commerceSummary'
import { CommerceBuyersTab, CommerceFunnelTab, CommerceOffersTab, CommerceOverviewTab } from './commerceTabs'

/**
 * Both the tab buttons and their contents are built from this list, so the two cannot drift apart.
 * The ids are also the values that `activeTab` must use. Labels are translated at render.
 */
const TABS = [
  { id: 'overview', label: text('Overview'), Body: CommerceOverviewTab },
  { id: 'funnel', label: text('Funnel'), Body: CommerceFunnelTab },
  { id: 'offers', label: text('Offers'), Body: CommerceOffersTab },
  { id: 'buyers', label: text('Buyers'), Body: CommerceBuyersTab },
]

interface PanelProps {
  /** Verified figures; null without any. */
  analyticsSummary: CommerceSummary | null
  /**
   * Hides the figures too, so it should be set just while there are none. The engagement panel
   * does this, and a repeated load leaves the old figures on screen.
   */
  isLoading?: boolean
  /**
   * Used just in the warning shown without data. If it is missing, the warning asks the host to
   * open the tab again.
   */
  providerName?: string
  /**
   * Either this or `onExport` is enough to show the footer. The button whose prop is missing is
   * then disabled, and without data both are.
   */
  reportUrl?: string
  /** The panel holds its tab itself when these are missing. */
  activeTab?: string
  onActiveTabChange?: (tab: string) => void
  onExport?: (summary: CommerceSummary) => void
}

function CommerceDataGate({ provider }: { provider?: string }) {
  const t = useTranslation()
  return (
    <Alert severity="warning" title={t('Data connection unavailable')}>
      {provider
        ? t(
            '{provider} data is required before this panel can show live revenue, funnel, buyer, export, or report data.',
            { provider },
          )
        : t('Your sales could not be loaded. Open this tab again to try once more.')}
    </Alert>
  )
}

/** The sales of a room for its host. It shows verified figures or none. */
export function CommerceAnalyticsPanel(props: PanelProps) {
  const { analyticsSummary, reportUrl, onExport } = props
  const t = useTranslation()
  // This return comes after the hook above, so the hooks run in the same order whether the panel
  // is loading or not.
  if (props.isLoading)
    return (
      <p role="status" className="flex flex-col items-center gap-3 py-16 text-sm text-muted-foreground">
        <Spinner />
        {t('Loading provider analytics...')}
      </p>
    )
  // Tests for null and not for zeros. A room that has sold nothing still counts as verified, and
  // its tabs say "No purchases yet" instead of "Purchases unavailable".
  const hasData = analyticsSummary !== null
  // Gives the tabs a complete object, so they can read the lists and the funnel without checking
  // for null.
  const summary = analyticsSummary ?? normalizeCommerceSummary()
  return (
    <Tabs
      defaultValue="overview"
      value={props.activeTab}
      onValueChange={props.onActiveTabChange}
      className="flex flex-col gap-3"
    >
      <header className="flex flex-wrap items-center justify-between gap-2">
        <h3 className="text-sm font-semibold">{t('Commerce Analytics')}</h3>
        <Badge variant={hasData ? 'success' : 'warning'}>
          <span aria-hidden className="size-1.5 rounded-full bg-current" />
          {hasData ? t('Verified data') : t('Data connection unavailable')}
        </Badge>
        {hasData && (
          <p className="w-full text-xs text-muted-foreground">
            {t('All sales in this room, also from earlier sessions.')}
          </p>
        )}
      </header>
      <TabsList>
        {TABS.map(({ id, label }) => (
          <TabsTrigger key={id} value={id} className="grow px-2 text-xs">
            {t(label)}
          </TabsTrigger>
        ))}
      </TabsList>
      {!hasData && <CommerceDataGate provider={props.providerName} />}
      {TABS.map(({ id, Body }) => (
        <TabsContent
          key={id}
          value={id}
          className="mt-0 flex flex-col gap-4 empty:hidden motion-safe:animate-rise"
        >
          <Body summary={summary} hasData={hasData} />
        </TabsContent>
      ))}
      {/* If the page can neither export nor report, both buttons are left out. */}
      {(onExport || reportUrl) && (
        <footer className="grid grid-cols-2 gap-2 border-t pt-3">
          <Button variant="outline" disabled={!hasData || !onExport} onClick={() => onExport?.(summary)}>
            <Download aria-hidden />
            {t('Export')}
          </Button>
          <Button
            variant="outline"
            disabled={!hasData || !reportUrl}
            onClick={() => openLinkInNewWindow(reportUrl)}
          >
            <ExternalLink aria-hidden />
            {t('Full Report')}
          </Button>
        </footer>
      )}
    </Tabs>
  )
}
