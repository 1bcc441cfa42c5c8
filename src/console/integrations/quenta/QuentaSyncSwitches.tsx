/*
 * Shows a switch for each sync category and saves a change as soon as it is made. No value is kept
 * here: a switch reads the stored settings, or the arguments of the save that is running. All
 * switches share one save action and are disabled while it runs, so two changes cannot overlap.
 */
import {
  QUENTA_SYNC_CATEGORIES,
  type QuentaSyncCategory,
  type QuentaSyncSettings,
} from '@protocol/connections'
import { useAction } from '@/components/actions/useAction'
import { Spinner } from '@/components/ui/Spinner'
import { Switch } from '@/components/ui/Switch'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { quentaApi } from '../connectionApis'

/**
 * The Record type makes the compiler demand words for each category. The order on screen comes
 * from QUENTA_SYNC_CATEGORIES, not from here.
 */
const WORDS: Record<QuentaSyncCategory, readonly [label: string, hint: string]> = {
  recordings: [
    text('Recordings & transcripts'),
    text('Recording + transcript → Quenta document + AI ingests it'),
  ],
  leads: [text('Leads'), text('Leads → high-priority follow-up task')],
  registrations: [text('Registrations'), text('Registrations → saved to Quenta memory')],
  scheduledMeetings: [text('Scheduled meetings'), text('Scheduled meetings → reminder + join link')],
}

interface QuentaSyncSwitchesProps {
  /**
   * Only an explicit false shows a category as off; missing settings show it as on.
   */
  settings: QuentaSyncSettings | undefined
  onRefresh: () => Promise<unknown>
}

/** A switch shows its new value while that is saved, and the stored one again afterwards. */
export function QuentaSyncSwitches({ settings, onRefresh }: QuentaSyncSwitchesProps) {
  const t = useTranslation()
  // Waiting for onRefresh keeps the new value on show until the refresh is done; otherwise the
  // switch could jump back to the old one for a moment. If the save fails, the stored value
  // returns.
  const save = useAction(
    async (category: QuentaSyncCategory, isOn: boolean) => {
      // Sends just the changed category, for example { leads: false }.
      await quentaApi.updateSyncSettings({ [category]: isOn })
      toast.success(isOn ? t('Sync enabled.') : t('Sync disabled for this category.'))
      await onRefresh()
    },
    { failed: t('Failed to update sync setting.') },
  )
  // While leads are being switched off this holds 'leads' and false, so that switch shows off and
  // the others keep their settings. When idle both are undefined and match no category.
  const [saving, savedValue] = save.busyWith ?? []
  return (
    <section className="text-sm">
      <h3 className="font-semibold">{t('What syncs')}</h3>
      <p className="text-muted-foreground">
        {t('Toggle each category on or off. Disabled categories are skipped during sync.')}
      </p>
      <div className="mt-2 divide-y rounded-xl border">
        {QUENTA_SYNC_CATEGORIES.map((category) => (
          <div key={category} className="flex items-center gap-3 p-3">
            <label htmlFor={`quenta-sync-${category}`} className="min-w-0 flex-1 font-medium">
              {t(WORDS[category][0])}
              <span className="block text-xs font-normal text-muted-foreground">{t(WORDS[category][1])}</span>
            </label>
            {saving === category && <Spinner />}
            <Switch
              id={`quenta-sync-${category}`}
              checked={saving === category ? savedValue : settings?.[category] !== false}
              disabled={save.isBusy}
              onCheckedChange={(isOn) => void save.run(category, isOn)}
            />
          </div>
        ))}
      </div>
    </section>
  )
}
