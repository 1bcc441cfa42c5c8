/*
 * Draws the settings step of the contract editor from the draft it is given and keeps no state of
 * its own. A change in a control becomes a function from the current draft to the next one, handed
 * to `onChange`, so the owner of the draft applies it and passes the result back down. Most values
 * live in the draft's `settings`; the link expiry lies on the draft itself. A contract copy gets a
 * narrower panel than a template, chosen by `editingCopy`.
 */
import type { ReactNode } from 'react'
import type { ContractSettings } from '@protocol/contracts/records'
import { SwitchRow } from '@/components/ui/SwitchRow'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { ChoiceButtons } from '../../controls/ChoiceButtons'
import type { ContractDraft } from '../../core/document/contractDraft'
import type { DraftUpdate } from '../../core/document/editHistory'
import type { ContractProblem } from '../../core/document/validateContract'
import { ContractLinkExpiryPicker } from '../../pickers/ContractLinkExpiryPicker'
import { EditorPanel } from '../EditorPanel'
import { AgreementEditor } from './AgreementEditor'

interface ContractSettingsPanelProps {
  draft: ContractDraft
  onChange: (update: DraftUpdate) => void
  /**
   * Of these, the panel reads only the first with the key `consent`, and passes it to the
   * agreement editor.
   */
  issues: readonly ContractProblem[]
  disabled: boolean
  /**
   * When true, the agreement text cannot be edited here, and the expiry picker gets no handler for
   * a number of days, only the one for a date.
   */
  editingCopy?: boolean
  timeZone?: string
}

function Setting({ name, hint, children }: { name: string; hint: string; children: ReactNode }) {
  return (
    <div className="grid gap-1">
      <p className="font-medium">{name}</p>
      <p className="mb-1 text-xs text-muted-foreground">{hint}</p>
      {children}
    </div>
  )
}

/**
 * A document of 1 page with 3 fields and 2 recipients gives "1 page · 3 fields · 2 recipients".
 * Singular and plural are separate phrases, so each can be translated whole.
 */
function describeSize({ document, fields, recipients }: ContractDraft, t: Translate): string {
  // A draft may have no document yet; it then counts 0 pages, which takes the plural phrase.
  const pageCount = document?.pages.length ?? 0
  return [
    pageCount === 1 ? t('1 page') : t('{count} pages', { count: pageCount }),
    fields.length === 1 ? t('1 field') : t('{count} fields', { count: fields.length }),
    recipients.length === 1 ? t('1 recipient') : t('{count} recipients', { count: recipients.length }),
  ].join(' · ')
}

/** What applies each time the contract is used, and a summary of it. */
export function ContractSettingsPanel(props: ContractSettingsPanelProps) {
  const { draft, onChange, editingCopy } = props
  const t = useTranslation()
  const { settings } = draft
  // Merges into the settings of the draft that the update receives, not into those of this render.
  // Two changes made before the next render therefore both survive.
  const set = (patch: Partial<ContractSettings>) =>
    onChange((next) => ({ ...next, settings: { ...next.settings, ...patch } }))
  // Writes both members each time, so that a date and a number of days never stand together:
  // choosing days passes null as the date, and choosing a date leaves `expiresInDays` undefined,
  // which clears earlier days.
  const setExpiry = (expiresAt: string | null, expiresInDays?: number) =>
    onChange((next) => ({ ...next, expiresAt, expiresInDays }))
  return (
    <EditorPanel
      title={t('Settings and Save')}
      hint={
        editingCopy
          ? t('These settings apply to this copy alone.')
          : t('These settings apply every time this contract is used, live or by link.')
      }
      disabled={props.disabled}
    >
      <SwitchRow
        label={t('Allow participants to propose changes')}
        hint={t('Off by default. When enabled, signers can suggest changes to the host.')}
        checked={settings.allowProposals}
        onChange={(allowProposals) => set({ allowProposals })}
      />
      <Setting name={t('Signature method')} hint={t('How signers create their signature and initials.')}>
        <ChoiceButtons
          label={t('Signature method')}
          options={[
            { value: 'typed', label: t('Typed') },
            { value: 'drawn', label: t('Drawn') },
            { value: 'either', label: t('Either') },
          ]}
          value={settings.signatureMethod}
          onChange={(signatureMethod) => set({ signatureMethod })}
        />
      </Setting>
      <Setting
        name={t('Display size when launched live')}
        hint={t('How signers open their own copy during a session.')}
      >
        <ChoiceButtons
          label={t('Display size when live')}
          options={[
            { value: 'modal', label: t('Modal') },
            { value: 'fullscreen', label: t('Fullscreen') },
          ]}
          value={settings.displaySize}
          onChange={(displaySize) => set({ displaySize })}
        />
      </Setting>
      {!editingCopy && (
        <AgreementEditor
          value={settings.consentText}
          problem={props.issues.find(({ key }) => key === 'consent')}
          onChange={(consentText) => set({ consentText })}
        />
      )}
      <ContractLinkExpiryPicker
        value={draft.expiresAt}
        timeZone={props.timeZone}
        days={draft.expiresInDays}
        onDays={editingCopy ? undefined : (days) => setExpiry(null, days)}
        onChange={(expiresAt) => setExpiry(expiresAt)}
      />
      {editingCopy && (
        <p className="text-xs text-muted-foreground">
          {t(
            'Saving edits closes old signing links and sends updated links. Existing signed copies stay protected.',
          )}
        </p>
      )}
      <div className="rounded-xl bg-secondary p-3">
        <p className="font-medium wrap-anywhere">{draft.name || t('Untitled contract')}</p>
        <p className="text-xs text-muted-foreground tabular-nums">{describeSize(draft, t)}</p>
      </div>
    </EditorPanel>
  )
}
