/*
 * Holds the wizard steps for a contract's content and for its settings. Both read the shared draft
 * and write through the editor's patch functions, without keeping a copy, so the preview follows
 * each change. The content step turns read-only once signatures have been collected, because the
 * signers agreed to that very text and file. The settings step also covers the signing provider,
 * whose further controls depend on the provider chosen.
 */
import { AppWindow, Eye, FileText, Maximize, PenLine } from 'lucide-react'
import { Alert } from '@/components/ui/Alert'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { type ContractElement, ESIGN_PROVIDERS, providerNameOf } from '../../records/contract'
import { SourceCard } from '../clips/clipParts'
import { OptionCardGroup, SelectField, SettingToggleRow } from '../shared/controls'
import { ElementFileField } from '../shared/files/ElementFileField'
import type { FileUpload } from '../shared/files/useFileUpload'
import type { ElementDraft } from '../shared/useElementDraft'

/**
 * The editor is passed in whole, and each step takes from it the draft and the patch functions it
 * needs.
 */
export interface StepProps {
  editor: ElementDraft<ContractElement>
}

/**
 * Shown both while the PDF can be replaced and after signing, so the agreement can be opened in
 * either state.
 */
function PdfLink({ url }: { url: string }) {
  const t = useTranslation()
  // The stored address goes through `safeLink` before it becomes an `href`. Without a usable
  // result there is no link at all, which also covers a contract that has no file.
  const address = safeLink(url)
  if (!address) return null
  return (
    <a
      href={address}
      target="_blank"
      rel="noreferrer"
      className="focus-ring mt-2 inline-block rounded-sm text-xs text-highlight underline"
    >
      {t('Preview PDF in new tab')}
    </a>
  )
}

/**
 * Offers no inputs, so neither the file nor the text can be altered from here. The text keeps its
 * line breaks as typed, and its bordered box is hidden when the content is empty, as with a
 * contract that is just a PDF.
 */
function SignedContent({ contract }: { contract: ContractElement }) {
  const t = useTranslation()
  return (
    <>
      <Alert severity="info" role="note">
        {t('What has been signed stays as it is. For other terms, duplicate this contract.')}
      </Alert>
      <PdfLink url={contract.file_url} />
      <p className="rounded-xl border p-4 text-sm wrap-anywhere whitespace-pre-wrap empty:hidden">
        {contract.content}
      </p>
    </>
  )
}

/** The agreement itself: a PDF, a text, or both. */
export function ContentStep({ editor: { draft, patch }, upload }: StepProps & { upload: FileUpload }) {
  const t = useTranslation()
  // An array means collected signatures, while settings for signing are an object. This check is
  // what keeps the upload and the text area away from a signed contract.
  if (Array.isArray(draft.signatures)) return <SignedContent contract={draft} />
  // File and text are independent. Removing the PDF clears its address and its name together, so
  // that no old name remains, and leaves the typed text alone. The card for the file appears once
  // the draft has an address; if the file name is empty, a general title takes its place.
  return (
    <>
      <fieldset className="min-w-0">
        <legend className="mb-2 text-sm leading-none font-medium">{t('Upload a PDF contract')}</legend>
        <ElementFileField
          upload={upload}
          uploadLabel={t('Click to upload a PDF')}
          uploadHint={t('PDF files only')}
          card={(replace) =>
            draft.file_url && (
              <SourceCard
                mark={<FileText aria-hidden />}
                title={draft.file_name || t('PDF uploaded')}
                facts={t('Ready to use')}
                onReplace={replace}
                onRemove={() => patch({ file_url: '', file_name: '' })}
              />
            )
          }
        />
        <PdfLink url={draft.file_url} />
      </fieldset>
      <p className="flex items-center gap-3 text-xs text-muted-foreground before:flex-1 before:border-t after:flex-1 after:border-t">
        {t('or type it')}
      </p>
      <TextAreaField
        rows={7}
        label={t('Contract text (for interactive mode)')}
        placeholder={t('Paste or type your contract text here...')}
        help={t('This text can be edited live during the event')}
        value={draft.content}
        onChange={(content) => patch({ content })}
      />
    </>
  )
}

/** Name, signer, look and provider. */
export function SettingsStep({ editor: { draft, patch, patchGroup } }: StepProps) {
  // The name is the one field here that the wizard insists on before saving. The other fields
  // write straight to the draft, and an empty email does not block anything in this step.
  const t = useTranslation()
  // These two sit in a nested group of the draft, so they are changed with `patchGroup`, which
  // names the group, and not with `patch`.
  const { provider, sync_enabled } = draft.integration
  // With the provider "none", both the warning and the sync switch are hidden. With another
  // provider the switch appears, and the warning joins it if the build feature for e-signing is
  // off. Choosing a provider changes just that key, so a sync setting made earlier is still there
  // when the switch comes back.
  return (
    <>
      <TextField
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- the step begins with its one required field
        autoFocus
        label={t('Contract name')}
        placeholder={t('e.g., Service Agreement, NDA')}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
      <TextField
        type="email"
        label={t('Participant email')}
        placeholder="alex@example.com"
        help={t('Used for signature requests and contract notifications')}
        value={draft.participant_email}
        onChange={(participant_email) => patch({ participant_email })}
      />
      <OptionCardGroup
        label={t('Contract mode')}
        value={draft.mode}
        options={[
          {
            value: 'interactive',
            label: t('Interactive'),
            description: t('Live editing & signing'),
            icon: PenLine,
          },
          { value: 'static', label: t('Static'), description: t('Review only'), icon: Eye },
        ]}
        onChange={(mode) => patch({ mode })}
      />
      <OptionCardGroup
        label={t('Display size')}
        value={draft.display_mode}
        options={[
          { value: 'modal', label: t('Modal'), description: t('Centered window'), icon: AppWindow },
          { value: 'fullscreen', label: t('Fullscreen'), description: t('Entire screen'), icon: Maximize },
        ]}
        onChange={(display_mode) => patch({ display_mode })}
      />
      <SettingToggleRow
        label={t('Allow participants to propose changes')}
        description={t('Live proposals appear in the host and co-host inbox.')}
        checked={draft.allow_proposals}
        onCheckedChange={(allow_proposals) => patch({ allow_proposals })}
      />
      <SelectField
        label={t('Integration (optional)')}
        value={provider}
        options={[
          { value: 'none', label: t('None - Manual signing') },
          ...[...ESIGN_PROVIDERS].map(([value, label]) => ({ value, label })),
        ]}
        onChange={(chosen) => patchGroup('integration', { provider: chosen })}
      />
      {provider !== 'none' && !isBuildFeatureEnabled('CONTRACT_ESIGN') && (
        <Alert severity="warning" role="note">
          {t('{provider} is not connected to Studio yet, so nothing is sent there.', {
            provider: providerNameOf(provider),
          })}
        </Alert>
      )}
      {provider !== 'none' && (
        <SettingToggleRow
          label={t('Auto-sync signatures')}
          description={t('Sync to {provider}', { provider: providerNameOf(provider) })}
          checked={sync_enabled}
          onCheckedChange={(isOn) => patchGroup('integration', { sync_enabled: isOn })}
        />
      )}
    </>
  )
}
