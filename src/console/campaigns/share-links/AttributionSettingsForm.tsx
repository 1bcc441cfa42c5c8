/*
 * Edits the attribution settings of one campaign as a draft over the stored record. The record is
 * turned into form values, and the fields report partial changes that are kept apart from it.
 * Saving does not write back what is on screen: it reads the record again, lays the changes over
 * it and then updates it or creates the first one. Only after the caller has refreshed its data
 * are the saved changes settled.
 */
import type { AnyRecord } from '@protocol/fields'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { useDraft } from '@/components/forms/useDraft'
import { Button } from '@/components/ui/Button'
import { Card, CardTitle } from '@/components/ui/Card'
import { TextField } from '@/components/ui/TextField'
import { OptionalChoiceField } from '@/dashboard/schedule/fields/inputs'
import { SettingToggleRow } from '@/dashboard/schedule/fields/sections'
import { OptionCardGroup } from '@/elements/editors/shared/controls'
import { apiClient } from '@/lib/api/apiClient'
import { useTranslation } from '@/lib/language/translate'
import {
  type AttributionSettings,
  buildAttributionSettingsPayload,
  normalizeAttributionSettings,
} from '@/public/model/landing/attributionSettings'

const { EventAttributionSettings } = apiClient.entities

/** The cap stays as it is typed until it is saved. */
type Values = Omit<AttributionSettings, 'tier2_cap' | 'attribution_window'> & {
  /**
   * Kept as text so that a field emptied while typing stays empty instead of turning into a
   * number.
   */
  tier2_cap: string
  /**
   * A plain string, because that is what the choice field hands back.
   */
  attribution_window: string
}

/**
 * Null takes the same way as a record, so the form has values to show before anything was stored.
 */
function valuesOf(record: AnyRecord | null): Values {
  const stored = normalizeAttributionSettings(record)
  // A cap of 5 becomes "5" and a missing one an empty field; without the fallback, the text would
  // be "null" or "undefined".
  return { ...stored, tier2_cap: String(stored.tier2_cap ?? '') }
}

/**
 * `set` gets only the field that was touched, never all values, because saving lays just these
 * changes over the newest record. The cap is hidden for a single tier but not cleared, so it is
 * back after switching to two tiers again.
 */
function RuleFields({ values, set }: { values: Values; set: (changes: Partial<Values>) => void }) {
  const t = useTranslation()
  return (
    <div className="grid gap-5 md:grid-cols-2">
      <div className="md:col-span-2">
        <OptionCardGroup
          label={t('Attribution Model')}
          columns={3}
          value={values.attribution_model}
          options={[
            {
              value: 'first_touch',
              label: t('First Touch'),
              description: t('First link clicked gets credit'),
            },
            { value: 'last_touch', label: t('Last Touch'), description: t('Most recent link gets credit') },
            {
              value: 'direct_only',
              label: t('Direct Only'),
              description: t('Only the link they register by gets credit'),
            },
          ]}
          onChange={(attribution_model) => set({ attribution_model })}
        />
      </div>
      <OptionalChoiceField
        label={t('Attribution Window')}
        value={values.attribution_window}
        choices={[
          ['live_only', t('During live event only')],
          ['24h', t('24 hours post-event')],
          ['48h', t('48 hours post-event')],
          ['7d', t('7 days post-event')],
        ]}
        onChange={(attribution_window) => set({ attribution_window })}
      />
      <OptionCardGroup
        label={t('Tier Structure')}
        value={values.tier_structure}
        options={[
          { value: 'single', label: t('Single Tier'), description: t('Host assigns links only') },
          { value: 'two_tier', label: t('Two Tier'), description: t('You can add links under each member') },
        ]}
        onChange={(tier_structure) => set({ tier_structure })}
      />
      {values.tier_structure === 'two_tier' && (
        <TextField
          autoComplete="off"
          type="number"
          min={1}
          label={t('Tier 2 Links Cap (optional)')}
          placeholder={t('Leave empty for unlimited')}
          help={t('Max Tier 2 links under each member. Leave empty for unlimited.')}
          value={values.tier2_cap}
          onChange={(tier2_cap) => set({ tier2_cap })}
        />
      )}
    </div>
  )
}

interface AttributionSettingsFormProps {
  eventId: string
  /** Null while the campaign has none. */
  settings: AnyRecord | null
  onSaved: () => Promise<unknown>
}

/** A campaign's attribution settings. Fields that were not touched follow the stored record. */
export function AttributionSettingsForm({ eventId, settings, onSaved }: AttributionSettingsFormProps) {
  const t = useTranslation()
  // `values` fills the fields on screen; `changes` is what gets saved.
  const { values, changes, edit, settle } = useDraft(valuesOf(settings))

  const store = async () => {
    try {
      // A colleague may have saved the first or other settings since they were read.
      const newest = (await EventAttributionSettings.filter({ event_id: eventId }))[0] ?? null
      // The changes come last so that they win. If a colleague has set the window to "7d" since
      // and only the cap was edited here, the payload holds both. Without a record, the normalized
      // values fill the rest.
      const payload = buildAttributionSettingsPayload({ ...valuesOf(newest), ...changes }, eventId)
      // The record just read decides, not `settings`, which may still be null after a colleague's
      // first save; creating then would add a second record for the event. A new record gets the
      // same time for `created_at` and `updated_at`.
      await (newest
        ? EventAttributionSettings.update(newest.id, payload)
        : EventAttributionSettings.create({ ...payload, created_at: payload.updated_at }))
    } catch (failure) {
      // Failures of reading and of writing get the same wording, with the original kept as the
      // cause. The refresh below is outside the `try`, so its failure is not reported as one of
      // saving.
      throw new Error(t('Error: {message}', { message: describeFailure(t, failure) }), { cause: failure })
    }
    // The refresh comes first, so the draft is still in place while the new record is fetched.
    // `settle` then gets the same changes that went into the payload, not edits made in the
    // meantime.
    await onSaved()
    settle(changes)
  }
  const save = useAction(store, { done: t('Settings saved') })

  // The switch is a draft field like the others: it shows or hides the rules at once, but nothing
  // is stored before the button is pressed.
  return (
    <Card className="flex flex-col gap-5 p-4">
      <CardTitle>{t('Team Share Links')}</CardTitle>
      <SettingToggleRow
        label={t('Enable Team Share Links for this event')}
        hint={t('Off by default. Enable to allow distribution of unique referral links.')}
        checked={values.enabled}
        onChange={(enabled) => edit({ enabled })}
      />
      {values.enabled && <RuleFields values={values} set={edit} />}
      <Button
        className="self-end"
        disabled={save.isBusy}
        aria-busy={save.isBusy}
        onClick={() => void save.run()}
      >
        {save.isBusy ? t('Saving...') : t('Save Settings')}
      </Button>
    </Card>
  )
}
