import { BUILD_ENV } from '../settings/buildEnv'

export const HELP_CENTER_BASE_URL = BUILD_ENV.HELP_CENTER_BASE_URL ?? ''
export const SUPPORT_EMAIL = BUILD_ENV.SUPPORT_EMAIL ?? ''

function articleUrl(slug: string): string {
  return `${HELP_CENTER_BASE_URL}#${encodeURIComponent(slug)}`
}

export const HELP_GETTING_STARTED_URL = articleUrl('getting-started')
export const HELP_HOSTING_URL = articleUrl('hosting')
