/*
 * Draws the agency's settings as cards that are saved separately. The page turns the overview into
 * one settings record and hands it to the cards. The two cards defined here pass their share of it
 * to useSettingsGroup as the saved values, with a fault check and a function that shapes the
 * request. Their fields read the group's values and write back through group.field or group.edit,
 * and GroupCard gets the same group for its save button.
 */
import { Palette } from 'lucide-react'
import { AGENCY_NOTIFICATIONS, type AgencyHandoff, type AgencyNotification } from '@protocol/partners/agency'
import { TimezonePicker } from '@/components/pickers/TimezonePicker'
import { Field } from '@/components/ui/Field'
import { SwitchRow } from '@/components/ui/SwitchRow'
import { TextField } from '@/components/ui/TextField'
import { findCompanyFault, findHandoffFault } from '@/lib/agency/agencyBrand'
import { text, useTranslation } from '@/lib/language/translate'
import type { AgencyPageProps } from '../../agencyTabs'
import { type AgencyWorkspaceSettings, normalizeAgencyWorkspaceSettings } from '../../records/agencyRecords'
import { useSettingsGroup } from '../../shell/formParts'
import { AgencyButton, AgencyPageHeader } from '../../shell/pageParts'
import { HandoffSenderDomainStatus } from './HandoffSenderDomainStatus'
import { PortalDomainCard } from './PortalDomainCard'
import { GroupCard } from './settingsParts'

/**
 * The Record type demands an entry for each AgencyNotification, so a new kind without words here
 * does not compile. The texts are marked with text() and translated with t() when the card is
 * drawn.
 */
const NOTIFICATIONS: Record<AgencyNotification, { label: string; hint: string }> = {
  newMember: { label: text('New members'), hint: text('When people are added with Bulk Onboard.') },
  storage: { label: text('Storage'), hint: text('When a member reaches 40 GB.') },
  support: { label: text('Support'), hint: text('When a member opens a ticket.') },
  billing: { label: text('Billing'), hint: text('When your payment arrives.') },
}

/**
 * The notification switches lie flat beside the company fields in the form, each under its own
 * kind, so that one group can edit them all. The request nests them again.
 */
function GeneralCard({ settings }: { settings: AgencyWorkspaceSettings }) {
  const t = useTranslation()
  // The spread puts the notification flags at the top level, which is why the switches below can
  // read group.values[kind] and edit { [kind]: isOn }. A kind must not share its name with one of
  // the three company fields.
  const group = useSettingsGroup({
    saved: {
      companyName: settings.companyName,
      supportEmail: settings.supportEmail,
      timezone: settings.timezone,
      ...settings.emailNotifications,
    },
    findFault: findCompanyFault,
    // The rest pattern gathers whatever is not named into emailNotifications. Changes of
    // companyName ' Acme ' and billing false become companyName 'Acme' and emailNotifications {
    // billing: false }. A further field in `saved` has to be named here too, or it ends up among
    // the notifications. The optional chaining allows for texts missing from the changes, and a
    // missing or empty time zone leaves the key out.
    toRequest: (_, { companyName, supportEmail, timezone, ...emailNotifications }) => ({
      companyName: companyName?.trim(),
      supportEmail: supportEmail?.trim(),
      emailNotifications,
      ...(timezone && { timezone }),
    }),
    done: text('Settings saved.'),
    failed: text('Could not save settings.'),
  })
  return (
    <GroupCard
      title={t('General')}
      note={t('Who you are, and which news reach your support address.')}
      saveLabel={t('Save Settings')}
      group={group}
    >
      <TextField label={t('Company Name')} maxLength={120} {...group.field('companyName')} />
      <TextField label={t('Support Email')} type="email" {...group.field('supportEmail')} />
      <Field label={t('Time zone')} className="col-span-full">
        {({ id }) => (
          <TimezonePicker
            id={id}
            value={group.values.timezone}
            onChange={(timezone) => group.edit({ timezone })}
          />
        )}
      </Field>
      {AGENCY_NOTIFICATIONS.map((kind) => (
        <SwitchRow
          key={kind}
          className="rounded-lg border px-3 py-2.5"
          label={t(NOTIFICATIONS[kind].label)}
          hint={t(NOTIFICATIONS[kind].hint)}
          checked={group.values[kind]}
          onChange={(isOn) => group.edit({ [kind]: isOn })}
        />
      ))}
    </GroupCard>
  )
}

/**
 * The account id is used only by the status in the footer. Without it the card can still be
 * edited, but the sender's domain is not checked.
 */
function HandoffCard({ settings, accountId }: { settings: AgencyWorkspaceSettings; accountId?: string }) {
  const t = useTranslation()
  // The form uses the field names of AgencyHandoff, not those of the settings record:
  // handoffSenderName becomes senderName, for instance. This mapping is the one place where the
  // two sets of names meet.
  const group = useSettingsGroup<AgencyHandoff>({
    saved: {
      defaultEmail: settings.handoffDefaultEmail,
      allowDoctorOverride: settings.handoffAllowDoctorOverride,
      senderName: settings.handoffSenderName,
      senderEmail: settings.handoffSenderEmail,
      replyToEmail: settings.handoffReplyToEmail,
    },
    findFault: findHandoffFault,
    // The changes go out as they are under telehealthHandoff, so the names in `saved` are also
    // those of the request. Renaming one changes what is sent.
    toRequest: (_, changes) => ({ telehealthHandoff: changes }),
    done: text('Handoff email settings saved.'),
    failed: text('Could not save handoff email settings.'),
  })
  // The footer gets the saved sender email and the one in the field. Every edit redraws it, so it
  // can tell at once that the address on show is not the stored one.
  return (
    <GroupCard
      title={t('Warm Handoff Email')}
      note={t('Where your clinics ask for a specialist, and who those emails come from.')}
      saveLabel={t('Save Handoff Email')}
      group={group}
      footer={
        <HandoffSenderDomainStatus
          agencyAccountId={accountId}
          savedEmail={settings.handoffSenderEmail}
          draftEmail={group.values.senderEmail}
        />
      }
    >
      <TextField label={t('Default handoff email')} type="email" {...group.field('defaultEmail')} />
      <TextField label={t('Sender name')} {...group.field('senderName')} />
      <TextField label={t('Sender email')} type="email" {...group.field('senderEmail')} />
      <TextField label={t('Reply-to email')} type="email" {...group.field('replyToEmail')} />
      <SwitchRow
        className="col-span-full rounded-lg border px-3 py-2.5"
        label={t('Members may use their own address')}
        hint={t('It then replaces the default for their account.')}
        checked={group.values.allowDoctorOverride}
        onChange={(allowDoctorOverride) => group.edit({ allowDoctorOverride })}
      />
    </GroupCard>
  )
}

export default function AgencySettingsPage({ overview, onTabChange }: AgencyPageProps) {
  const t = useTranslation()
  // Derived again on each render, so the cards receive new saved values when the overview changes.
  // PortalDomainCard gets the agency record besides, since it also reads the domain's verification
  // and certificate state.
  const settings = normalizeAgencyWorkspaceSettings(overview)
  return (
    <>
      <AgencyPageHeader
        title={t('Settings')}
        subtitle={t('Each group is saved by itself.')}
        actions={
          <AgencyButton icon={Palette} onClick={() => onTabChange('branding')}>
            {t('Branding')}
          </AgencyButton>
        }
      />
      <GeneralCard settings={settings} />
      <PortalDomainCard settings={settings} agency={overview.agency} />
      <HandoffCard settings={settings} accountId={overview.account?.id} />
    </>
  )
}
