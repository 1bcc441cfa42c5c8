/*
 * Holds the default settings of both providers and works out, from a draft alone, which sentence a
 * connection test shows.
 */
import { text } from '@/lib/language/translate'

export const DEFAULT_ESIGN_SETTINGS = {
  docusign: {
    enabled: false,
    api_key: '',
    account_id: '',
    auto_sync: true,
    webhook_url: '',
    reminder_enabled: true,
    reminder_frequency: 'daily',
  },
  gohighlevel: {
    enabled: false,
    api_key: '',
    location_id: '',
    auto_sync: true,
    folder_id: '',
    auto_update_contact: true,
  },
}

/**
 * Derived from the defaults, so a field added there becomes a required part of the type.
 */
export type ESignSettings = typeof DEFAULT_ESIGN_SETTINGS

/**
 * `alone` is for a missing ID when the key is present, `withKey` for when both are missing.
 */
const LACKING_ID = {
  docusign: {
    alone: text('Add the account ID before testing.'),
    withKey: text('Add the API key and account ID before testing.'),
  },
  gohighlevel: {
    alone: text('Add the location ID before testing.'),
    withKey: text('Add the API key and location ID before testing.'),
  },
}

/** Why a provider's connection cannot be tested. No request is made. */
export function describeConnectionTest(settings: ESignSettings, provider: keyof ESignSettings): string {
  // A key of nothing but spaces counts as missing, and so does such an ID.
  const hasKey = settings[provider].api_key.trim() !== ''
  const id = provider === 'docusign' ? settings.docusign.account_id : settings.gohighlevel.location_id
  // Checked before the key, so that a user who lacks both is told so in one message.
  if (!id.trim()) return LACKING_ID[provider][hasKey ? 'alone' : 'withKey']
  if (!hasKey) return text('Add the API key before testing.')
  return text('Connection testing requires the e-signature backend provider route. It is not connected yet.')
}
