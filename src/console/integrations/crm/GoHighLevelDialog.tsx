/*
 * Shows the dialog through which a workspace is linked to GoHighLevel, or tells how the existing
 * link is doing. The status prop decides which half appears: a connected or paused link gets a
 * status view with a Disconnect button, anything else gets a form for a token and a location id.
 * Submitting trims both values, sends them to the server and then calls onRefresh; the dialog
 * changes over when its parent passes down the new status, since it keeps no copy of its own.
 */
import { Contact } from 'lucide-react'
import { useId } from 'react'
import { GO_HIGH_LEVEL_TOKEN_PREFIX, type GoHighLevelStatus } from '@protocol/connections'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { Alert } from '@/components/ui/Alert'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { goHighLevelApi } from '../connectionApis'
import { useDisconnect } from '../disconnecting'
import {
  BusyButton,
  type ConnectionDialogProps,
  IntegrationDialog,
  StatusBox,
} from '../pieces/IntegrationDialog'
import { fillIn } from '../pieces/literals'
import { PausedLink } from '../pieces/PausedLink'

/**
 * Built from the shared prefix, so the example in the empty field follows if that prefix changes.
 */
const TOKEN_PLACEHOLDER = `${GO_HIGH_LEVEL_TOKEN_PREFIX}xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx`

/**
 * Each sentence is translated whole, with its {names} still in it, and fillIn then puts the bold
 * elements in their places. A translation can therefore move a scope name to wherever its grammar
 * wants it.
 */
function ScopeHelp() {
  const t = useTranslation()
  // The keys must match the names in braces in the sentences below. Both calls get the same map:
  // the first uses view and edit, the second uses locations.
  const scopes = {
    view: <b>{t('View Contacts')}</b>,
    edit: <b>{t('Edit Contacts')}</b>,
    locations: <b>{t('View Locations')}</b>,
  }
  return (
    <Alert severity="info" role="note">
      {fillIn(
        t(
          'Paste a Private Integration Token with both the {view} (contacts.readonly) and {edit} (contacts.write) scopes enabled, plus your Location ID. Halvo validates the token against that location before saving it encrypted on the server.',
        ),
        scopes,
      )}
      <p className="mt-2 text-xs text-muted-foreground">
        {fillIn(
          t(
            "Optional: {locations} (locations.readonly) lets Halvo show your location's name here. No other scopes are used.",
          ),
          scopes,
        )}
      </p>
    </Alert>
  )
}

/**
 * A failed check does not mean a lost link, so its title still says that the connection is saved.
 * Otherwise the title takes the best name there is: without a locationName, a locationId of "abc"
 * gives "Connected to abc".
 */
function LinkStatus({ checkFailed, locationName, locationId }: GoHighLevelStatus) {
  const t = useTranslation()
  return checkFailed ? (
    <StatusBox isWell={false} title={t('Connection saved — status unavailable')}>
      {t('We could not check GoHighLevel just now. Please try again.')}
    </StatusBox>
  ) : (
    <StatusBox isWell title={t('Connected to {name}', { name: locationName || locationId || 'GoHighLevel' })}>
      {t('New lead capture submissions owned by this account will sync to this location.')}
    </StatusBox>
  )
}

export default function GoHighLevelDialog({
  status = {},
  onRefresh,
  onClose,
}: ConnectionDialogProps<GoHighLevelStatus>) {
  const t = useTranslation()
  const formId = useId()
  const form = useForm()
  const disconnect = useDisconnect('gohighlevel', onRefresh)
  // Passed to form.run, which also gets the sentence for a failure. A rejected request leaves at
  // its await, so the token stays in its field and neither the toast nor the refresh happens.
  const connect = async () => {
    // These names must equal those of the text fields below. Trimming comes before the check, so a
    // value of spaces alone counts as missing.
    const [token, location] = [form.read('ghl-api-key').trim(), form.read('ghl-location-id').trim()]
    if (!token || !location)
      return form.report({ message: text('GoHighLevel token and Location ID are required.') })
    await goHighLevelApi.connect(token, location)
    // The token is cleared as soon as the server has accepted it; the location id may stay, as it
    // is no secret.
    form.empty('ghl-api-key')
    toast.success(t('GoHighLevel connected.'))
    await onRefresh()
  }
  // A paused link still exists on the server, so it offers Disconnect and Resume instead of asking
  // for a token again.
  const isLinked = status.connected || status.isPaused
  // The key on the submit button keeps React from reusing the Disconnect button's element for it
  // when the link state changes. The submit button names the form by id because it is handed over
  // apart from the form.
  const actions = isLinked ? (
    <BusyButton variant="outline" isBusy={disconnect.isBusy} onClick={disconnect.ask}>
      {t('Disconnect')}
    </BusyButton>
  ) : (
    <BusyButton key="connect" type="submit" form={formId} isBusy={form.isBusy}>
      {status.needsReconnect ? t('Reconnect GoHighLevel') : t('Connect GoHighLevel')}
    </BusyButton>
  )
  const connection = status.isPaused ? (
    <PausedLink target={status.locationId} resume={goHighLevelApi.resume} onRefresh={onRefresh} />
  ) : (
    <LinkStatus {...status} />
  )
  return (
    <IntegrationDialog
      {...{ actions, onClose }}
      icon={Contact}
      title={t('GoHighLevel Integration')}
      description={t('Push lead capture submissions into your GoHighLevel location with meeting tags.')}
      standInUrl={status.standInUrl}
    >
      {isLinked ? (
        connection
      ) : (
        <Form
          form={form}
          id={formId}
          className="gap-4"
          onSubmit={() => void form.run(connect, text('Failed to connect GoHighLevel.'))}
        >
          {status.needsReconnect && (
            <StatusBox
              isWell={false}
              title={t('Reconnect GoHighLevel to send new leads. Leads are still saved in Studio.')}
            />
          )}
          <ScopeHelp />
          <TextField
            label={t('Private Integration Token')}
            name="ghl-api-key"
            type="password"
            autoComplete="off"
            placeholder={TOKEN_PLACEHOLDER}
          />
          <TextField
            label={t('Location ID')}
            name="ghl-location-id"
            autoComplete="off"
            placeholder={t('Your GoHighLevel location id')}
            defaultValue={status.locationId}
          />
        </Form>
      )}
    </IntegrationDialog>
  )
}
