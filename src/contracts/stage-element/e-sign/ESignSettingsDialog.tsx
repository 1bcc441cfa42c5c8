/*
 * Edits a draft of the settings of both e-signature providers and hands the whole draft to
 * `onSave`. The dialog owns the draft; `tabOf` cuts out one provider's part and supplies a
 * callback that merges changes back into the whole. Each tab adds its provider's wording, fields
 * and switch, and `ProviderForm` lays them out around the settings that both providers share.
 * Nothing leaves the dialog before the save button is pressed, and cancelling drops the draft. The
 * connection test sends no request: it shows a sentence already worked out from the draft.
 */
import { type ReactNode, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { TextField } from '@/components/ui/TextField'
import { SettingToggleRow } from '@/elements/editors/shared/controls'
import { ESIGN_PROVIDERS } from '@/elements/records/contract'
import { useTranslation } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { ContractDialog } from '../../core/dialog/ContractDialog'
import { DEFAULT_ESIGN_SETTINGS, describeConnectionTest, type ESignSettings } from './eSignSettings'

/**
 * The type parameter ties the settings to the callback, so the DocuSign tab can neither read nor
 * change a field that belongs to GoHighLevel alone.
 */
interface TabProps<Provider extends keyof ESignSettings> {
  settings: ESignSettings[Provider]
  /**
   * Takes just the changed fields; `tabOf` merges them over the rest of this provider's settings.
   */
  onChange: (changes: Partial<ESignSettings[Provider]>) => void
  /** What a test of the connection says. */
  testResult: string
}

/**
 * With the key left open, `settings` may belong to either provider, so the form can read just the
 * fields they have in common, such as `enabled`, `api_key` and `auto_sync`. Anything specific to
 * one provider has to come in through `fields` or `toggle`.
 */
interface ProviderFormProps extends TabProps<keyof ESignSettings> {
  /**
   * Already translated by the tab, so the form shows these as they are.
   */
  words: { enable: string; purpose: string; notice: string; keyPlaceholder: string }
  /** The provider's own fields, and its own switch. */
  fields: ReactNode
  /**
   * Shown below the auto-sync switch, whereas `fields` follows the API key. Both are hidden while
   * the provider is disabled.
   */
  toggle: ReactNode
}

/**
 * A ref callback: React calls it with the element when the message appears and with null when it
 * goes away, hence the optional call. Because the function lives outside the component, its
 * identity is stable and it does not run again on later renders. An inline function would scroll
 * the view on each keystroke.
 */
function bringIntoView(line: HTMLElement | null): void {
  line?.scrollIntoView({ block: 'nearest' })
}

/**
 * While the provider is disabled, just the first switch is shown. The other values stay in the
 * draft and are still part of what gets saved.
 */
function ProviderForm({ settings, onChange, testResult, words, fields, toggle }: ProviderFormProps) {
  const t = useTranslation()
  // A copy of the test result taken at the click; empty means that no test was asked for yet.
  // Editing a field afterwards leaves the old message in place until the button is pressed again.
  // The state sits outside the hidden block, so switching the provider off and on again brings the
  // message back.
  const [failure, setFailure] = useState('')
  return (
    <div className="flex flex-col gap-4">
      <SettingToggleRow
        label={words.enable}
        description={words.purpose}
        checked={settings.enabled}
        onCheckedChange={(enabled) => onChange({ enabled })}
      />
      {settings.enabled && (
        <>
          <p className="rounded-xl border border-warning/30 bg-warning/10 px-3.5 py-2.5 text-xs">
            {words.notice}
          </p>
          <TextField
            label={t('API Key')}
            type="password"
            autoComplete="new-password"
            placeholder={words.keyPlaceholder}
            value={settings.api_key}
            onChange={(typed) => onChange({ api_key: typed })}
          />
          {fields}
          <SettingToggleRow
            label={t('Auto-sync signed documents')}
            description={t('Automatically update contracts when signed')}
            checked={settings.auto_sync}
            onCheckedChange={(auto_sync) => onChange({ auto_sync })}
          />
          {toggle}
          <Button variant="outline" onClick={() => setFailure(testResult)}>
            {failure ? t('Connection Failed') : t('Test Connection')}
          </Button>
          {failure && (
            <ErrorText ref={bringIntoView} role="alert">
              {t(failure)}
            </ErrorText>
          )}
        </>
      )}
    </div>
  )
}

/**
 * The account ID is what the connection test requires beside the API key. The webhook address is
 * built from a fixed path at render time and is read-only, so it never passes through `onChange`.
 */
function DocuSignTab(props: TabProps<'docusign'>) {
  const t = useTranslation()
  const { settings, onChange } = props
  return (
    <ProviderForm
      {...props}
      words={{
        enable: t('Enable DocuSign Integration'),
        purpose: t('Send contracts for e-signature via DocuSign'),
        notice: t(
          'DocuSign requires a backend provider connection before testing or sending envelopes. Saved values here do not send contracts until that provider is configured.',
        ),
        keyPlaceholder: t('Enter DocuSign API key'),
      }}
      fields={
        <>
          <TextField
            label={t('Account ID')}
            placeholder={t('Enter DocuSign account ID')}
            value={settings.account_id}
            onChange={(account_id) => onChange({ account_id })}
          />
          <Field
            label={t('Webhook URL (Auto-generated)')}
            help={t('Configure this URL in your DocuSign account')}
          >
            {(field) => (
              <Input
                {...field}
                readOnly
                className="font-mono"
                value={toPublicAppUrl('/api/contract/e-sign/docusign/webhook')}
              />
            )}
          </Field>
        </>
      }
      toggle={
        <SettingToggleRow
          label={t('Enable automatic reminders')}
          description={t('Send reminders to unsigned recipients')}
          checked={settings.reminder_enabled}
          onCheckedChange={(reminder_enabled) => onChange({ reminder_enabled })}
        />
      }
    />
  )
}

/**
 * The location ID is required by the connection test, while the folder ID may stay empty without
 * affecting it.
 */
function GoHighLevelTab(props: TabProps<'gohighlevel'>) {
  const t = useTranslation()
  const { settings, onChange } = props
  return (
    <ProviderForm
      {...props}
      words={{
        enable: t('Enable GoHighLevel Integration'),
        purpose: t('Send contracts via GoHighLevel'),
        notice: t(
          'GoHighLevel requires a backend provider connection before testing or sending documents. Saved values here do not send contracts until that provider is configured.',
        ),
        keyPlaceholder: t('Enter GoHighLevel API key'),
      }}
      fields={
        <>
          <TextField
            label={t('Location ID')}
            placeholder={t('Enter GoHighLevel location ID')}
            value={settings.location_id}
            onChange={(location_id) => onChange({ location_id })}
          />
          <TextField
            label={t('Default Folder ID (Optional)')}
            placeholder={t('Enter folder ID for organizing documents')}
            value={settings.folder_id}
            onChange={(folder_id) => onChange({ folder_id })}
          />
        </>
      }
      toggle={
        <SettingToggleRow
          label={t('Auto-update contact records')}
          description={t('Add signed document to contact in CRM')}
          checked={settings.auto_update_contact}
          onCheckedChange={(auto_update_contact) => onChange({ auto_update_contact })}
        />
      }
    />
  )
}

interface ESignSettingsDialogProps {
  /**
   * When omitted, the form starts from the defaults: both providers disabled and without keys.
   */
  currentSettings?: ESignSettings
  /**
   * Receives the settings of both providers, whichever tab was open.
   */
  onSave: (settings: ESignSettings) => void
  onClose: () => void
}

/** The settings of both e-signature providers. It is open while it is mounted. */
export function ESignSettingsDialog({
  currentSettings = DEFAULT_ESIGN_SETTINGS,
  onSave,
  onClose,
}: ESignSettingsDialogProps) {
  const t = useTranslation()
  // The prop is just the starting value, so settings that arrive while the dialog is open do not
  // replace the draft. Edits build new objects, which keeps the shared defaults unchanged.
  const [settings, setSettings] = useState(currentSettings)
  // Called during render for each tab, so the slice and the test result follow the latest draft.
  const tabOf = <Provider extends keyof ESignSettings>(provider: Provider): TabProps<Provider> => ({
    settings: settings[provider],
    // Merges on two levels: `{ api_key: 'k' }` from the DocuSign tab replaces that one field and
    // keeps its account ID as well as all GoHighLevel settings. The merge starts from the draft of
    // the current render, so fields that must change together belong in one call; a second call
    // before the next render would discard the first.
    onChange: (changes) => setSettings({ ...settings, [provider]: { ...settings[provider], ...changes } }),
    testResult: describeConnectionTest(settings, provider),
  })
  // Closes right after handing over the draft, without waiting for a result. The connection test
  // plays no part, so incomplete settings can be saved too.
  const save = () => {
    onSave(settings)
    onClose()
  }
  return (
    <ContractDialog
      title={t('E-Signature Integration Settings')}
      onDismiss={onClose}
      footer={
        <>
          <Button variant="outline" onClick={onClose}>
            {t('Cancel')}
          </Button>
          <Button onClick={save}>{t('Save Settings')}</Button>
        </>
      }
    >
      <Tabs defaultValue="docusign">
        <TabsList className="w-full *:flex-1">
          {[...ESIGN_PROVIDERS].map(([provider, name]) => (
            <TabsTrigger key={provider} value={provider}>
              {name}
            </TabsTrigger>
          ))}
        </TabsList>
        <TabsContent value="docusign">
          <DocuSignTab {...tabOf('docusign')} />
        </TabsContent>
        <TabsContent value="gohighlevel">
          <GoHighLevelTab {...tabOf('gohighlevel')} />
        </TabsContent>
      </Tabs>
    </ContractDialog>
  )
}
