/*
 * Reduces the account, the user and the site's branding to the few strings that stand for a
 * workspace, and a user to initials. The account's own branding is asked first and the site's
 * fills the gaps field by field, so a workspace with a logo but no name of its own can show its
 * logo beside the site's name.
 */
import { recordOf, trimmedTextOf } from '@protocol/fields'
import { brandAssetAddress } from '@/lib/branding/brandAssetAddress'
import { customBrandName } from '@/lib/branding/productBrand'
import type { WhiteLabelBranding } from '@/lib/branding/whiteLabel'
import { initialsOf } from '@/lib/initials'
import { text } from '@/lib/language/translate'
import type { User } from '@/lib/session/user'
import type { WorkspaceAccount } from '../../data/account'

/**
 * Agency membership is tested before the user's white-label flag, so a user with that flag inside
 * an agency's account still gets "Member workspace".
 */
function kindOf(account: WorkspaceAccount | null, user: User | null): string {
  const settings = recordOf(account?.settings)
  const billing = recordOf(account?.billing)
  const hasAgency = settings.isAgencyCustomer || settings.agencyAccountId || billing.agencyAccountId
  if (hasAgency || billing.source === 'agency_reseller') return text('Member workspace')
  // With ?? an explicit false in the first spelling settles the matter; the second is read only
  // when the first is null or undefined.
  return (user?.whitelabel_enabled ?? user?.whitelabelEnabled)
    ? text('Partner workspace')
    : text('Studio workspace')
}

/** Brand, name and kind of the workspace. Logo and brand name are empty under the product's own brand. */
export function describeWorkspace(
  account: WorkspaceAccount | null,
  user: User | null,
  site: WhiteLabelBranding | null,
) {
  const own = recordOf(account?.whiteLabel)
  const brandName = customBrandName(own.appName || site?.appName || site?.app_name)
  return {
    brandName,
    logoUrl: brandAssetAddress(own.logoUrl || site?.logoUrl || site?.logo_url),
    name: trimmedTextOf(account?.company_name) || brandName,
    kind: kindOf(account, user),
  }
}

/** Up to two letters that stand for a user without a picture. */
export function userInitials(user: User | null): string {
  const name = user?.name || user?.full_name || user?.email || ''
  return initialsOf(name.replaceAll(/[.@]/g, ' '), 'U')
}
