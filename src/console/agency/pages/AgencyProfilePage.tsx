/*
 * Shows the signed-in agency user's photo, name, role and contact details as read-only fields.
 * Everything is taken from the overview passed in, so the page makes no request and holds no
 * state. Changing the photo or the password is left to the profile settings, which both links
 * open.
 */
import { Camera } from 'lucide-react'
import { Link } from 'react-router'
import type { AgencyPortalUser } from '@protocol/partners/agency'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { type Translate, useTranslation } from '@/lib/language/translate'
import type { AgencyPageProps } from '../agencyTabs'
import { formatStatus } from '../records/agencyFormats'
import { AgencyAvatar, AgencyPageHeader, AgencySection } from '../shell/pageParts'

/** Photo and password are changed in the console; the portal only shows the profile. */
const PROFILE_SETTINGS = '/Dashboard?tab=settings'

/**
 * Picks the line under the email, from the most specific source to the most general. The user is
 * Partial because the page passes an empty object when the overview has none; that case ends at
 * the general member label.
 */
function roleLineOf(t: Translate, { roleLabel, isOwner, role }: Partial<AgencyPortalUser>): string {
  // A label that came with the user wins even for an owner, so the owner text appears only without
  // one.
  if (roleLabel) return t(roleLabel)
  if (isOwner) return t('White Label Partner')
  // Underscores become spaces before formatting: a role of billing_admin reaches formatStatus as
  // "billing admin".
  return role ? formatStatus(t, role.replaceAll('_', ' ')) : t('Agency Member')
}

/**
 * An undefined user becomes an empty object, so the reads below cannot fail; the agency may be
 * missing too and is read with optional chaining.
 */
export default function AgencyProfilePage({ overview: { user = {}, agency } }: AgencyPageProps) {
  const t = useTranslation()
  // Empty strings let the fallbacks chain: name, then email, then the word Profile for the photo's
  // alternative text. The username field falls back to the email in the same way.
  const { name = '', email = '' } = user
  return (
    <>
      <AgencyPageHeader
        title={t('My Profile')}
        subtitle={t('Your photo, your details and your password are changed in your profile settings.')}
      />
      <div className="grid items-start gap-6 @4xl:grid-cols-[8fr_5fr]">
        <AgencySection title={t('Profile Information')}>
          <div className="flex items-center gap-4">
            <span className="relative">
              <AgencyAvatar
                name={name || email}
                src={user.avatarUrl}
                alt={name || email || t('Profile')}
                className="size-18 text-xl"
              />
              <Link
                to={PROFILE_SETTINGS}
                aria-label={t('Change profile photo')}
                className="focus-ring absolute -right-1 -bottom-1 grid size-7 place-items-center rounded-full border bg-popover after:absolute after:-inset-2"
              >
                <Camera aria-hidden className="size-3.5" />
              </Link>
            </span>
            <div className="min-w-0 text-sm wrap-anywhere">
              <p className="text-base font-semibold">{name || email}</p>
              <p className="text-muted-foreground">{email}</p>
              <p className="font-medium text-primary">{roleLineOf(t, user)}</p>
            </div>
          </div>
          <div className="grid gap-4 @xl:grid-cols-2">
            <TextField readOnly label={t('Full Name')} value={name} className="col-span-full" />
            <TextField readOnly label={t('Email Address')} value={email} />
            <TextField readOnly label={t('Username')} value={user.username || email} />
            <TextField
              readOnly
              label={t('Phone Number')}
              value={user.phone ?? ''}
              placeholder="+1 (555) 000-0000"
            />
            <TextField readOnly label={t('Company Name')} value={agency?.name ?? ''} />
          </div>
        </AgencySection>
        <AgencySection title={t('Change Password')}>
          <Button asChild className="self-start">
            <Link to={PROFILE_SETTINGS}>{t('Update Password')}</Link>
          </Button>
        </AgencySection>
      </div>
    </>
  )
}
