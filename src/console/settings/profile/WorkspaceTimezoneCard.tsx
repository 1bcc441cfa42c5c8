/*
 * Shows the city, offset and present time of the user's timezone, where that zone comes from and
 * who may change it. It edits nothing itself: an owner gets a link to the account tab, and others
 * only read the explanation. A missing zone falls back to that of the browser.
 */
import { Globe } from 'lucide-react'
import { Link } from 'react-router'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { describeTimeZone } from '@/lib/time/describeTimeZone'
import { formatZoneClockTime } from '@/lib/time/formats'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import type { TimezonePreference } from '@/lib/time/zonePreference'
import { SettingsCard } from '../SettingsCard'

/**
 * Looked up directly by the preference's source, so a new kind of source needs its label here.
 */
const TIMEZONE_SOURCE_LABELS = {
  shared: text('Shared by your workspace'),
  profile: text('From your profile'),
  workspace: text('From your workspace'),
  browser: text('From your browser'),
}

/** Explains the zone, and who can change it. Without a shared one, each host has their own. */
function describeRule(isShared: boolean, isOwner: boolean): string {
  // A shared zone reads the same for owner and host; ownership matters only while none has been
  // chosen.
  if (isShared) return text('Your workspace has one timezone, set in Account Settings.')
  return isOwner
    ? text(
        'Each host’s new sessions keep their previous default until you choose one timezone for everyone in Account Settings.',
      )
    : text(
        'Your previous scheduling default stays in use until the workspace owner chooses a shared timezone in Account Settings.',
      )
}

/** The zone in which the user's new sessions start, and who chose it. */
export function WorkspaceTimezoneCard({
  zone = getBrowserTimeZone(),
  source,
  isOwner,
}: TimezonePreference & { isOwner: boolean }) {
  const t = useTranslation()
  const now = useMinuteBoundaryClock()
  // The offset is worked out for the present moment because it can change with daylight saving
  // time. The clock renders the card again, which keeps offset and time current.
  const { city, offset } = describeTimeZone(zone, now)
  const isShared = source === 'shared'
  return (
    <SettingsCard icon={Globe} title={t('Timezone')}>
      <div className="flex flex-wrap items-center justify-between gap-3">
        <div>
          <p className="text-xl font-semibold tracking-tight">{city}</p>
          <p className="text-sm tabular-nums">{`${offset} · ${formatZoneClockTime(zone, now)}`}</p>
          <p className="text-sm text-muted-foreground">{t(TIMEZONE_SOURCE_LABELS[source])}</p>
        </div>
        {isOwner && (
          <Button asChild variant="outline">
            <Link to="?tab=account">
              {isShared ? t('Change in Account Settings') : t('Choose one for everyone')}
            </Link>
          </Button>
        )}
      </div>
      <p className="text-xs text-muted-foreground">{t(describeRule(isShared, isOwner))}</p>
    </SettingsCard>
  )
}
