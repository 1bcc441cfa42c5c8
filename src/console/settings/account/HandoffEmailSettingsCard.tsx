/*
 * Lets a workspace set the address for its specialist hand-offs, or fall back on the agency's
 * default. The card fetches the settings and passes them to the form, which keeps the typed
 * address as a draft. A save writes the server's answer into the query cache under the same key,
 * so the card shows the new settings without fetching again. Sending null instead of an address
 * removes the workspace's own one.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Stethoscope } from 'lucide-react'
import { HANDOFF_EMAIL_PATTERN } from '@protocol/emailAddress'
import { Form } from '@/components/forms/Form'
import { useDraft } from '@/components/forms/useDraft'
import { useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation, type Translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { SaveButton, SettingsCard } from '../SettingsCard'
import {
  describeHandoffEmailError,
  fetchHandoffEmail,
  HANDOFF_EMAIL_QUERY_KEY,
  type HandoffEmailSettings,
  saveHandoffEmail,
} from './handoffEmail'

/**
 * The order decides which reason is given: being the agency's own workspace comes before the lock,
 * and the lock before missing rights. The last cases concern an address that can be edited. A
 * custom address without an agency default gets no help text.
 */
function helpFor(t: Translate, { isOwnAgency, locked, canEdit, source, defaultEmail }: HandoffEmailSettings) {
  if (isOwnAgency) return t('This is your agency default. Edit it in the agency portal under Settings.')
  if (locked) return t('Your agency manages this address.')
  if (!canEdit) return t('Only the account owner can change this address.')
  if (source === 'custom') return defaultEmail && `${t('Agency default:')} ${defaultEmail}`
  return defaultEmail
    ? t('Using your agency default. Enter a different address to replace it.')
    : t('Doctors can ask for a specialist once you have entered an address.')
}

function HandoffEmailForm({ settings }: { settings: HandoffEmailSettings }) {
  const t = useTranslation()
  const cache = useQueryClient()
  const form = useForm()
  const { email = '', defaultEmail, canEdit, isOwnAgency, locked, source } = settings
  const { values, edit, discard } = useDraft({ email })
  // All three conditions must hold. If one fails, the field is disabled and shows the saved
  // address instead of the draft, and the buttons are not rendered.
  const isEditable = canEdit === true && !isOwnAgency && !locked
  const entry = values.email.trim().toLowerCase()
  const isChanged = isEditable && entry !== email.toLowerCase()
  // Takes null to remove the workspace's own address; the reset button calls it that way directly,
  // past the checks in `submit`. Errors are caught and reported on the email field, so the draft
  // is kept for another try.
  const save = (address: string | null) =>
    form.run(async () => {
      try {
        // The cache is written with the awaited answer, so a failed save changes neither the cache
        // nor the draft. Dropping the draft afterwards lets the field follow the saved address.
        cache.setQueryData(HANDOFF_EMAIL_QUERY_KEY, await saveHandoffEmail(address))
        discard()
        const removed = defaultEmail
          ? t('Handoff email reset to the agency default')
          : t('Handoff email removed')
        toast.success(address ? t('Handoff email saved') : removed)
      } catch (error) {
        form.report({ field: 'email', message: describeHandoffEmailError(error) })
      }
    })
  const submit = () => {
    if (entry && !HANDOFF_EMAIL_PATTERN.test(entry))
      form.report({ field: 'email', message: text('Enter one valid email address.') })
    else if (isChanged) void save(entry && entry !== defaultEmail ? entry : null)
  }
  return (
    <Form form={form} onSubmit={submit}>
      <TextField
        label={t('Handoff email')}
        help={helpFor(t, settings)}
        error={form.errorOf('email')}
        name="email"
        type="email"
        maxLength={254}
        disabled={!isEditable}
        placeholder={isEditable ? 'callcenter@example.com' : t('No handoff email set')}
        value={isEditable ? values.email : email}
        onChange={(typed) => edit({ email: typed })}
      />
      {isEditable && (
        <div className="flex flex-wrap justify-end gap-2">
          {source === 'custom' && (
            <Button type="button" variant="ghost" disabled={form.isBusy} onClick={() => void save(null)}>
              {defaultEmail ? t('Reset to default') : t('Remove')}
            </Button>
          )}
          <SaveButton variant="outline" isSaving={form.isBusy} disabled={!isChanged}>
            {t('Save Handoff Email')}
          </SaveButton>
        </div>
      )}
    </Form>
  )
}

/** The address that hears of a clinic's hand-offs. Other workspaces see nothing. */
export function HandoffEmailSettingsCard() {
  const t = useTranslation()
  const { data, isLoadingError, isFetching, refetch } = useQuery({
    queryKey: HANDOFF_EMAIL_QUERY_KEY,
    queryFn: fetchHandoffEmail,
    retry: false,
  })
  // True only if the first load failed. When a later refetch fails, the data already loaded stays
  // and so does the form.
  if (isLoadingError) {
    return (
      <ReadFailure
        message={t('Could not load handoff email settings.')}
        onRetry={refetch}
        isRetrying={isFetching}
        retryLabel={t('Retry')}
      />
    )
  }
  // This also covers the time before the first answer, so the card appears once the server has
  // said that it applies and does not flash up elsewhere.
  if (data?.settings?.applicable !== true) return null
  return (
    <SettingsCard
      icon={Stethoscope}
      title={t('Specialist handoffs')}
      description={t('When a doctor asks for a specialist, the notice goes to this address.')}
    >
      <HandoffEmailForm settings={data.settings} />
    </SettingsCard>
  )
}
