/*
 * Shows the form in which a host writes or edits a follow-up campaign, and hands the result to
 * onSave. useFormDraft keeps the values and what they are compared with, while useForm keeps the
 * faults and the busy state. The two groups of fields at the end get values and set from the form
 * and hold no state of their own. Submitting looks for a missing text first and for an unsuitable
 * recording link second, and only a draft without a fault reaches onSave.
 */
import { Eye } from 'lucide-react'
import { useEffect } from 'react'
import { isPublicPath } from '@protocol/addressBook'
import { changedFields } from '@/components/forms/changedFields'
import { Form } from '@/components/forms/Form'
import { type FormFault, useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { Card, CardTitle } from '@/components/ui/Card'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Textarea } from '@/components/ui/Textarea'
import { TextField } from '@/components/ui/TextField'
import { SettingToggleRow } from '@/dashboard/schedule/fields/sections'
import { type FieldsProps, useFormDraft } from '@/dashboard/schedule/form/useFormDraft'
import { text, useTranslation } from '@/lib/language/translate'
import { isSameOriginUrl } from '@/lib/links/isSameOriginUrl'
import { parseUrl } from '@/lib/links/parseUrl'
import { AUDIENCES, type CampaignFields, NEW_CAMPAIGN } from './campaign'

export interface FollowUpCampaignFormProps {
  /** Missing for a new campaign. */
  campaign?: Partial<CampaignFields>
  /** Gets all fields of a new campaign, else the changed ones: a colleague may have edited more. */
  onSave: (fields: Partial<CampaignFields>) => Promise<void>
  /**
   * Called by way of the draft's leave, not straight from the Cancel button.
   */
  onCancel: () => void
  /** Tells whether there are changes that closing the form would lose. */
  onDirtyChange?: (isDirty: boolean) => void
}

/**
 * The order counts: submit reports the first fault only, so the list runs from the top of the form
 * to its bottom.
 */
const REQUIRED = [
  { field: 'name', message: text('Please name the campaign.') },
  { field: 'email_subject', message: text('Please enter a subject.') },
  { field: 'email_body', message: text('Please write the email.') },
] as const satisfies FormFault[]

/** Hosts copy such links from the address bar of a recording's page. */
function opensForTeamOnly(link: string): boolean {
  // Text that is no URL and links to other sites pass, since only paths of this origin can be
  // looked up. On this origin, /Dashboard/recordings/r1 is for the team, while
  // /recording/share-token is public.
  const url = parseUrl(link)
  return url !== null && isSameOriginUrl(url) && !isPublicPath(url.pathname)
}

/**
 * It names no field, unlike the faults in REQUIRED, because the input for the recording link shows
 * no error of its own.
 */
const TEAM_LINK = {
  message: text(
    'This recording link opens only for your team. Copy the share link of the recording instead.',
  ),
} satisfies FormFault

/** Only the form's fields: an outdated status could turn a sent campaign into a draft again. */
const fieldsOf = (campaign: Partial<CampaignFields> = {}): CampaignFields => ({
  ...NEW_CAMPAIGN,
  ...Object.fromEntries(Object.entries(campaign).filter(([name]) => name in NEW_CAMPAIGN)),
})

/** Writes a new follow-up campaign or edits one. */
export function FollowUpCampaignForm({
  campaign,
  onSave,
  onCancel,
  onDirtyChange,
}: FollowUpCampaignFormProps) {
  const t = useTranslation()
  const form = useForm({ firstFocus: 'name' })
  // A new campaign has nothing to copy, so its draft starts from the values in NEW_CAMPAIGN.
  const { values, saved, set, isChanged, leave } = useFormDraft(() => fieldsOf(campaign))
  // The cleanup reports false, so that the owner does not go on believing in unsaved changes once
  // the form is gone. It also runs before each repeat of the effect, which then reports the
  // current state at once. Pass a stable onDirtyChange: a new function on every render would
  // repeat the effect every time.
  useEffect(() => {
    onDirtyChange?.(isChanged)
    return () => onDirtyChange?.(false)
  }, [isChanged, onDirtyChange])
  // For the two single-line texts: one name ties value, error and change to the same field.
  const textProps = (name: 'name' | 'email_subject') => ({
    name,
    value: values[name],
    error: form.errorOf(name),
    maxLength: 200,
    onChange: (value: string) => set({ [name]: value }),
  })
  const submit = () => {
    // With the recording switched off, a link for the team may stay in the draft and does not
    // block saving.
    const isForTeam = values.include_recording && opensForTeamOnly(values.recording_url)
    // Trimming makes a text of nothing but spaces count as missing. A missing text wins over the
    // link, so a host sees one fault at a time.
    const fault = REQUIRED.find(({ field }) => !values[field].trim()) ?? (isForTeam ? TEAM_LINK : undefined)
    // A fault ends the submit here, without a call to onSave. For an edit, values are compared
    // with saved, so a campaign in which only the subject changed sends just email_subject.
    if (fault) form.report(fault)
    else void form.run(() => onSave(campaign ? changedFields(values, saved) : values))
  }
  // In the help and the placeholder of the email body, {name} is a slot of the translated text. It
  // is filled with the literal {{name}}, which is what a host has to type into the email.
  return (
    <Card className="grid grid-cols-1 gap-5 p-4 sm:p-6">
      <CardTitle>{campaign ? t('Edit Campaign') : t('New Campaign')}</CardTitle>
      <Form form={form} onSubmit={submit}>
        <TextField
          autoComplete="off"
          label={t('Campaign Name')}
          placeholder={t('Post-webinar follow-up')}
          {...textProps('name')}
        />
        <TargetFields values={values} set={set} />
        <TextField
          autoComplete="off"
          label={t('Email Subject')}
          placeholder={t('Thanks for joining our webinar!')}
          {...textProps('email_subject')}
        />
        <Field
          label={t('Email Body')}
          help={t(
            'Use {name} and {company} for personalization. People who gave no company get an empty space there.',
            {
              name: '{{name}}',
              company: '{{company}}',
            },
          )}
          error={form.errorOf('email_body')}
        >
          {(field) => (
            <Textarea
              {...field}
              name="email_body"
              className="min-h-32"
              maxLength={20_000}
              placeholder={t('Hi {name}, thank you for attending...', { name: '{{name}}' })}
              value={values.email_body}
              onChange={({ target }) => set({ email_body: target.value })}
            />
          )}
        </Field>
        <ExtraFields values={values} set={set} />
        <div className="flex justify-end gap-2 border-t pt-5">
          <Button type="button" variant="outline" onClick={() => void leave(onCancel)}>
            {t('Cancel')}
          </Button>
          <Button type="submit" disabled={form.isBusy}>
            {t('Save Campaign')}
          </Button>
        </div>
      </Form>
    </Card>
  )
}

/**
 * The audience and the planned delay. The choices are built from AUDIENCES, so a new entry there
 * appears here without a change.
 */
function TargetFields({ values, set }: FieldsProps<CampaignFields>) {
  const t = useTranslation()
  // Each choice is a pair of the stored key and what is shown for it. "as const" keeps it a pair
  // for the type checker; otherwise it would become an array of mixed items.
  const choices = [...AUDIENCES].map(
    ([key, { label }]) =>
      [
        key,
        <span key={key} className="flex items-center gap-2">
          {t(label)}
          {key === 'replay_viewer' && <Eye aria-hidden className="size-4 text-muted-foreground" />}
        </span>,
      ] as const,
  )
  // A cleared delay is kept as null and shown as an empty input, so it differs from 0. Other input
  // becomes a whole number of at least 0: 2.7 gives 2, and -3 gives 0.
  return (
    <div className="grid gap-5 sm:grid-cols-2">
      <ChoiceField
        label={t('Target Audience')}
        value={values.target_audience}
        choices={choices}
        onChange={(target_audience) => set({ target_audience })}
      />
      <TextField
        autoComplete="off"
        label={t('Send Delay (hours)')}
        help={t('A note for yourself: you send the emails with “Send Now”.')}
        type="number"
        min={0}
        value={String(values.send_delay_hours ?? '')}
        onChange={(typed) => set({ send_delay_hours: typed ? Math.max(0, Math.trunc(Number(typed))) : null })}
      />
    </div>
  )
}

/**
 * The optional parts of a campaign. Of these fields, submit checks only the recording link, and
 * only while it is switched on.
 */
function ExtraFields({ values, set }: FieldsProps<CampaignFields>) {
  const t = useTranslation()
  // The counterpart of textProps for plain inputs: these pass on a change event instead of the new
  // text, and they get no error to show.
  const input = (name: 'recording_url' | 'cta_text' | 'cta_url' | 'crm_tag') => ({
    value: values[name],
    onChange: ({ target }: { target: { value: string } }) => set({ [name]: target.value }),
  })
  // Shared by the recording link and the call-to-action link, so that both have the same limit.
  const link = { type: 'url', placeholder: 'https://...', maxLength: 2_048 }
  // A switch and the input below it are separate values: switching off sets only the flag, and the
  // typed link or tag stays in the draft. The call-to-action has two inputs under one label. The
  // first is tied to it by the props from Field, so the second needs an aria-label.
  return (
    <>
      <SettingToggleRow
        label={t('Include Recording Link')}
        hint={t('Paste the link below. Left empty, the emails have none.')}
        checked={values.include_recording}
        onChange={(include_recording) => set({ include_recording })}
      >
        <Input aria-label={t('Recording link')} {...link} {...input('recording_url')} />
      </SettingToggleRow>
      <SettingToggleRow
        label={t('Include Q&A Answers')}
        hint={t('Add answers to their questions')}
        checked={values.include_qa_answers}
        onChange={(include_qa_answers) => set({ include_qa_answers })}
      />
      <Field
        label={t('Call-to-Action')}
        help={t('It needs a text and a link. Without one of them, the emails have none.')}
      >
        {(field) => (
          <div className="grid gap-x-5 gap-y-2 sm:grid-cols-2">
            <Input {...field} placeholder={t('Book a Demo')} maxLength={200} {...input('cta_text')} />
            <Input aria-label={t('Call-to-action link')} {...link} {...input('cta_url')} />
          </div>
        )}
      </Field>
      <SettingToggleRow
        label={t('Sync to CRM')}
        hint={t('A note for yourself: sending changes no contact records.')}
        checked={values.sync_to_crm}
        onChange={(sync_to_crm) => set({ sync_to_crm })}
      >
        <Input
          aria-label={t('CRM tag')}
          placeholder="webinar-attended"
          maxLength={100}
          {...input('crm_tag')}
        />
      </SettingToggleRow>
    </>
  )
}
