/*
 * Wraps ContractSheet in a dialog and fills its side column with signature slots, sending,
 * proposals and provider actions, according to what viewerRights grants. A ContractDesk made once
 * per mount carries out signing, editing, sending and syncing, and its live state feeds the typed
 * text and the busy flags back into the render. Each commit hands the desk the current view.
 * Unmounting asks it to save the text, so closing the dialog needs no save step of its own.
 */
import { ExternalLink, Minimize2, RefreshCw, Settings } from 'lucide-react'
import { useEffect, useLayoutEffect, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogTitle } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { type ContractElement, providerNameOf } from '@/elements/records/contract'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import type { ContractViewProps } from '../ContractViewProps'
import { ESignSendDialog } from '../e-sign/ESignSendDialog'
import type { ESignSettings } from '../e-sign/eSignSettings'
import { ESignSettingsDialog } from '../e-sign/ESignSettingsDialog'
import { ContractSheet } from '../parts/ContractSheet'
import { SendForSignature } from '../parts/SendForSignature'
import { SignatureSlots } from '../parts/SignatureSlots'
import { ProposalBox } from '../proposal/ProposalBox'
import { viewerRights } from '../viewerRights'
import { ContractDesk } from './ContractDesk'

interface ProviderSettings {
  integrationSettings?: ESignSettings
  onIntegrationSettingsChange: (settings: ESignSettings) => void
}

/**
 * The provider part of the side column. Sending is offered once the contract names a provider
 * other than 'none', syncing once there is an envelope_id and the build has CONTRACT_ESIGN
 * switched on. The settings button has no condition, so it stays reachable when the other two are
 * hidden.
 */
function ProviderActions({
  contract,
  desk,
  ...settings
}: ProviderSettings & { contract: ContractElement; desk: ContractDesk }) {
  const t = useTranslation()
  // isSending is the same flag that disables SendForSignature, so while it is set neither send
  // button can be pressed.
  const { isSending, isSyncing } = useLive(desk.state)
  // One value for both dialogs, so opening one cannot leave the other open; null means that
  // neither is.
  const [dialog, setDialog] = useState<'send' | 'settings' | null>(null)
  const { provider, envelope_id } = contract.integration
  const close = () => setDialog(null)
  return (
    <div className="mt-auto flex flex-col gap-2 border-t pt-4">
      {provider !== 'none' && (
        <Button variant="outline" disabled={isSending} onClick={() => setDialog('send')}>
          <ExternalLink aria-hidden />
          {t('Send to {provider}', { provider: providerNameOf(provider) })}
        </Button>
      )}
      {envelope_id && isBuildFeatureEnabled('CONTRACT_ESIGN') && (
        <Button variant="outline" disabled={isSyncing} onClick={() => void desk.syncProviderSignedDocument()}>
          {isSyncing ? <Spinner /> : <RefreshCw aria-hidden />}
          {t('Sync signed document')}
        </Button>
      )}
      <Button variant="ghost" size="sm" onClick={() => setDialog('settings')}>
        <Settings aria-hidden />
        {t('E-signature settings')}
      </Button>
      {dialog === 'send' && (
        <ESignSendDialog contract={contract} onSend={desk.sendToESignProvider} onClose={close} />
      )}
      {dialog === 'settings' && (
        <ESignSettingsDialog
          currentSettings={settings.integrationSettings}
          onSave={settings.onIntegrationSettingsChange}
          onClose={close}
        />
      )}
    </div>
  )
}

/** A contract over the whole window: its text can be edited, a signature typed, and a provider used. */
export default function ContractFullView({
  integrationSettings,
  onIntegrationSettingsChange,
  ...view
}: ContractViewProps & ProviderSettings) {
  const t = useTranslation()
  // The initializer form builds the desk on the first render and keeps it; a plain `new
  // ContractDesk(view)` would construct another on each render. The view passed here is only the
  // starting one.
  const [desk] = useState(() => new ContractDesk(view))
  // Without a dependency list this runs after every commit and before the browser paints, so a
  // click finds the desk following the props now on the screen and not those from the mount.
  useLayoutEffect(() => desk.follow(view))
  // The desk stays the same, so this cleanup belongs to the unmount and does not run between
  // renders. Nothing can wait for the promise by then, hence void.
  useEffect(() => () => void desk.saveText(), [desk])
  // In typed, null means that no typed text is waiting, while an empty string is a real edit. With
  // stored content 'A' and typed '', the sheet gets ''; a truthiness test would bring 'A' back.
  const { typed, isSending } = useLive(desk.state)
  const { contract } = view
  // Worked out again from the current view on each render. When canEditText goes, the typed text,
  // the unsaved notice and the change handler go with it, and the sheet shows the stored content.
  const { canSend, canPropose, canEditText, canUseProvider } = viewerRights(view)
  return (
    <Dialog open onOpenChange={view.onClose}>
      <DialogContent
        closeButton={false}
        aria-describedby={undefined}
        className="dark flex h-[calc(100dvh-1.5rem)] max-h-none w-[calc(100vw-1.5rem)] max-w-6xl flex-col gap-0 overflow-hidden p-0 text-sm text-popover-foreground sm:p-0"
      >
        <ContractSheet
          contract={canEditText && typed !== null ? { ...contract, content: typed } : contract}
          title={
            <DialogTitle className="min-w-0 text-base wrap-anywhere">
              {contract.name || t('Contract')}
            </DialogTitle>
          }
          onTextChange={canEditText ? desk.editText : undefined}
          tools={
            <>
              {canEditText && typed !== null && (
                <span role="status" className="px-2 text-xs text-muted-foreground">
                  {t('Not saved yet')}
                </span>
              )}
              {view.proposalPanel}
              <Button variant="ghost" size="icon" aria-label={t('Back to the stage')} onClick={view.onClose}>
                <Minimize2 aria-hidden />
              </Button>
            </>
          }
        >
          {(isDocumentShown) => (
            <>
              <SignatureSlots {...{ view, isDocumentShown }} onSign={desk.signContract} />
              {canSend && (
                <SendForSignature view={view} disabled={isSending} onSend={desk.sendContractForSignature} />
              )}
              {canPropose && <ProposalBox view={view} />}
              {canUseProvider && (
                <ProviderActions {...{ contract, desk, integrationSettings, onIntegrationSettingsChange }} />
              )}
            </>
          )}
        </ContractSheet>
      </DialogContent>
    </Dialog>
  )
}
