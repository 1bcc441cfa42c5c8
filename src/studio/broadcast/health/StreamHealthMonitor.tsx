/*
 * Shows the host how well their stream is going out, as a small pill that opens into a panel with
 * figures and alerts. The default component renders the sampler beside them, whether the panel is
 * open or not, and all the parts read and change one StreamHealth object that belongs to the
 * studio. Readings flow from the sampler into that object and come back through useLive;
 * dismissals from the buttons and timers go the other way. Whether the panel is open is kept here,
 * in local state.
 */
import { ChevronDown, ChevronUp, Info, TriangleAlert, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useIsNarrowViewport } from '@/lib/look/mediaQueries'
import { CountBadge } from '../../controls/CountBadge'
import { service } from '../../places/service'
import { useStudio } from '../../state/useStudio'
import { followStreamHealth, streamHealthOf } from './followStreamHealth'
import { HealthDetails, HealthFigures } from './HealthDetails'
import { PROFILE_LABELS, QUALITY_LOOKS } from './healthWords'
import { latestSample, type StreamHealth, type StreamHealthAlert } from './StreamHealth'
import { STREAM_PROFILES, type StreamProfile, type StreamQualityLevel } from './streamQuality'

/**
 * Long enough to read an alert of medium or low severity; those of high severity get no timer.
 */
const AUTO_DISMISS_MS = 8_000
/**
 * The panel lists this many alerts and counts the rest: with 5 alerts it shows three rows and "+2
 * more".
 */
const SHOWN_ALERTS = 3
const SEVERITY_INKS = { high: 'text-destructive', medium: 'text-warning', low: 'text-primary' }

/**
 * Wraps the sampling loop as a component, so that it can be rendered with the monitor.
 */
const Sampling = service(followStreamHealth)

/**
 * Hidden from screen readers because colour alone says nothing to them; the panel's heading or the
 * pill's aria-label carries the same grade in words.
 */
const QualityDot = ({ quality }: { quality: StreamQualityLevel }) => (
  <span aria-hidden className={cn('size-2.5 shrink-0 rounded-full', QUALITY_LOOKS[quality].dot)} />
)

/**
 * A component without output, so that each alert can own a timer through the life of its element.
 * The parent keys it by alert id, so a new alert in the list doesn't restart the countdown of
 * those already there.
 */
function AutoDismiss({ id, health }: { id: string; health: StreamHealth }) {
  useEffect(() => {
    const timer = setTimeout(() => health.dismissAlert(id), AUTO_DISMISS_MS)
    // If the alert is dismissed by hand or the monitor goes away first, the element unmounts and
    // its timer must not fire later.
    return () => clearTimeout(timer)
  }, [id, health])
  return null
}

/**
 * Puts an alert into the host's language. Where the variables name a profile, they hold its key,
 * such as "low", which is swapped for the translated label before the sentence is filled in; an
 * alert without a profile passes undefined.
 */
function alertText(t: Translate, { messageKey, messageVars }: StreamHealthAlert): string {
  const profile = messageVars.profile as StreamProfile | undefined
  return t(messageKey, { ...messageVars, profile: profile && t(PROFILE_LABELS[profile]) })
}

/**
 * Lists the first alerts in the order that the health object holds them. With none it renders
 * nothing, so the border and heading vanish too.
 */
function Alerts({ health }: { health: StreamHealth }) {
  const t = useTranslation()
  const { alerts } = useLive(health)
  if (alerts.length === 0) return null
  return (
    <section className="flex flex-col gap-1 border-t pt-2 text-xs">
      <div className="flex items-center justify-between">
        <h3 className="text-sm font-medium">{t('Alerts')}</h3>
        <Button variant="ghost" size="sm" aria-label={t('Clear all alerts')} onClick={health.clearAllAlerts}>
          {t('Clear')}
        </Button>
      </div>
      {alerts.slice(0, SHOWN_ALERTS).map((alert) => {
        // Medium and high share the warning triangle and differ by ink only.
        const Icon = alert.severity === 'low' ? Info : TriangleAlert
        const words = alertText(t, alert)
        return (
          <div
            key={alert.id}
            className="flex items-center gap-2"
            title={alert.action ? `${words}. ${t(alert.action)}` : words}
          >
            <Icon aria-hidden className={cn('size-4 shrink-0', SEVERITY_INKS[alert.severity])} />
            <p className="flex-1">{words}</p>
            <Button
              variant="ghost"
              size="icon"
              aria-label={t('Dismiss alert')}
              onClick={() => health.dismissAlert(alert.id)}
            >
              <X aria-hidden />
            </Button>
          </div>
        )
      })}
      {alerts.length > SHOWN_ALERTS && (
        <p className="text-muted-foreground">{t('+{count} more', { count: alerts.length - SHOWN_ALERTS })}</p>
      )}
    </section>
  )
}

/**
 * The opened view: the latest grade and figures, the alerts, and on demand the details. The
 * resolution in the header is that of the current profile from STREAM_PROFILES, not one measured
 * on the camera.
 */
function HealthPanel({ health, onClose }: { health: StreamHealth; onClose: () => void }) {
  const t = useTranslation()
  const state = useLive(health)
  // Closing the panel unmounts it, so it starts collapsed each time it is opened.
  const [hasDetails, setHasDetails] = useState(false)
  const { quality, bitrate, latency, packetLoss, jitter } = latestSample(state)
  return (
    <section
      aria-label={t('Stream health monitor')}
      className={cn(
        'pointer-events-auto flex max-h-full max-w-full flex-col rounded-xl border bg-popover shadow-float motion-safe:animate-rise',
        hasDetails ? 'w-88' : 'w-72',
      )}
    >
      <header className="flex items-center gap-2 py-1.5 pr-1.5 pl-4 text-sm">
        <QualityDot quality={quality} />
        <h2 className="font-semibold">{t(QUALITY_LOOKS[quality].label)}</h2>
        <span className="mr-auto text-muted-foreground">
          {STREAM_PROFILES[state.currentProfile].resolution}
        </span>
        <Button
          variant="ghost"
          size="icon"
          aria-label={hasDetails ? t('Collapse details') : t('Expand details')}
          onClick={() => setHasDetails(!hasDetails)}
        >
          {hasDetails ? <ChevronDown aria-hidden /> : <ChevronUp aria-hidden />}
        </Button>
        <Button variant="ghost" size="icon" aria-label={t('Close stream health monitor')} onClick={onClose}>
          <X aria-hidden />
        </Button>
      </header>
      <div className="flex flex-col gap-3 overflow-y-auto px-4 pb-4">
        <HealthFigures
          figures={[
            [t('Bitrate'), bitrate, 'k'],
            [t('Latency'), latency, 'ms'],
            [t('Loss'), packetLoss, '%'],
            [t('Jitter'), jitter, 'ms'],
          ]}
        />
        <Alerts health={health} />
        {hasDetails && <HealthDetails health={health} />}
      </div>
    </section>
  )
}

/**
 * Builds the pill's accessible name from whole sentences, one each for no alert, one alert and
 * several, so that translators needn't join fragments.
 */
function pillName(t: Translate, quality: string, count: number): string {
  if (count === 0) return t('Stream health: {quality}', { quality })
  return count === 1
    ? t('Stream health: {quality}. {count} alert', { quality, count })
    : t('Stream health: {quality}. {count} alerts', { quality, count })
}

/**
 * The closed view. A grade of excellent or good shows just the dot, unknown adds "STATS", and
 * fair, poor or critical add their label. The accessible name gives the grade in full in each
 * case.
 */
function HealthPill({ health, onOpen }: { health: StreamHealth; onOpen: () => void }) {
  const t = useTranslation()
  const { quality, count } = useLive(health, (state) => ({
    quality: latestSample(state).quality,
    count: state.alerts.length,
  }))
  const label = t(QUALITY_LOOKS[quality].label)
  // This return must stay below the other hooks, which have to run in the same order on each
  // render. The check belongs to the pill alone: a panel that is already open stays when the
  // window becomes narrow.
  if (useIsNarrowViewport()) return null
  return (
    <button
      type="button"
      aria-label={pillName(t, label, count)}
      onClick={onOpen}
      className="focus-ring pointer-events-auto relative flex h-9 min-w-9 items-center justify-center gap-2 rounded-full border bg-popover px-3 text-xs font-semibold uppercase shadow-float hover:bg-accent"
    >
      <QualityDot quality={quality} />
      {quality !== 'excellent' && quality !== 'good' && (quality === 'unknown' ? t('STATS') : label)}
      <CountBadge count={count} className="absolute -top-1 -right-1" />
    </button>
  )
}

/**
 * The health of the host's outgoing path while the room is live: a pill that opens, at the lower right of the stage,
 * for people's names stand at the lower left of their pictures.
 */
export default function StreamHealthMonitor() {
  const health = streamHealthOf(useStudio())
  // Watched here and not in the panel, so that the timers for medium and low alerts run even while
  // the panel is closed.
  const alerts = useLive(health, (state) => state.alerts)
  const [isOpen, setIsOpen] = useState(false)
  // The wrapper spans the stage and lets clicks fall through to it; the pill and the panel turn
  // pointer events back on for themselves.
  return (
    <div
      className={cn(
        'pointer-events-none absolute inset-6 z-40 flex items-end justify-end',
        !isOpen && 'hv-over-watermark',
      )}
    >
      <Sampling />
      {alerts.map(
        ({ id, severity }) => severity !== 'high' && <AutoDismiss key={id} id={id} health={health} />,
      )}
      {isOpen ? (
        <HealthPanel health={health} onClose={() => setIsOpen(false)} />
      ) : (
        <HealthPill health={health} onOpen={() => setIsOpen(true)} />
      )}
    </div>
  )
}
