import { namesPlatform } from '../../accounts/users/senderName'

const PAGES_OF_PLATFORMS = new Set(
  `account accounts app apps billing contact customer-service customer-support desktop download downloads help
  help-center helpdesk install installer invoice invoices legal log-in log-out logout official password passwords
  payment payments pricing privacy profile refund refunds reset-password security settings sign-in sign-out sign-up
  signin signout staff status subscription support terms update upgrade verification verify`.split(/\s+/),
)

/**
 * Whether people expect the platform itself at an address with this name. In a stranger's room they would tell what they
 * tell nobody else.
 */
export const isOfficialName = (name: string): boolean =>
  PAGES_OF_PLATFORMS.has(name.trim().toLowerCase().replaceAll(/\s+/g, '-')) || namesPlatform(name)
