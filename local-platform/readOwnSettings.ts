/*
 * Reads and checks the page settings from the HALVO_SETTINGS environment variable or from a given
 * text. The text must be a JSON record whose names are all known and whose values are all strings;
 * the first breach throws a StartProblem. For an unknown name, the message suggests the known name
 * that shares the most letter pairs with it.
 */
import type { BuildSettings } from '@protocol/buildSettings'
import { isRecord } from '@protocol/fields'
import { StartProblem } from './ground/storage/database'

/**
 * The type demands every key of BuildSettings and allows no other, so a setting added there fails
 * to compile until it is listed here. The values carry no meaning; the keys are needed at run
 * time, when the type is gone.
 */
const NAMES: Readonly<Record<keyof BuildSettings, true>> = {
  API_URL: true,
  BASE_URL: true,
  HALVO_API_BASE_URL: true,
  PUBLIC_APP_ORIGIN: true,
  LAUNCH_MEETING_URL: true,
  RECORDING_SHARE_LINK: true,
  AFFILIATE_LINK_BASE_URL: true,
  AFFILIATE_PROGRAM_ENABLED: true,
  HALVO_BUILD_ID: true,
  HALVO_BUILD_TIME: true,
  HALVO_BUILD_VERSION: true,
  HALVO_HOSTING_ENV: true,
  CRASH_REPORT_ENV: true,
  STUDIO_PASSWORD_RESET_NOTICE: true,
  STUDIO_SIGNUP_DISABLED: true,
  STUDIO_TESTERS: true,
  ENABLED_FEATURES: true,
  DISABLE_MOBILE_THERMAL: true,
  DISABLE_MOBILE_LAYOUT: true,
  MOBILE_TAB_KEEPALIVE: true,
  MOBILE_DUAL_STREAM: true,
  PLAYBACK_LOUDNESS: true,
  INTERFACE_LOCALES: true,
  STUCK_VIDEO_WATCHDOG: true,
  REMOTE_AUDIO_WATCHDOG: true,
  THERMAL_GOVERNOR: true,
  MOBILE_CALL_DIAGNOSTICS: true,
  DEBUG_COLLECTOR_URL: true,
  JOIN_INTRO_URL: true,
  SUBSCRIPTION_MANAGER: true,
  WEB_FONTS_URL: true,
  SOUND_LIBRARY_URL: true,
  OVERLAY_PICTURES_URL: true,
  VERIFICATION_SCRIPT_URL: true,
  AGORA_APP_ID: true,
  MEDIA_EFFECTS_URL: true,
  AGORA_CHAT_APP_KEY: true,
  STRIPE_PUBLIC_KEY: true,
  YOUTUBE_INGEST_URL: true,
  FACEBOOK_INGEST_URL: true,
  TWITCH_INGEST_URL: true,
  LINKEDIN_INGEST_URL: true,
  YOUTUBE_DASHBOARD_URL: true,
  FACEBOOK_DASHBOARD_URL: true,
  TWITCH_DASHBOARD_URL: true,
  LINKEDIN_DASHBOARD_URL: true,
  X_DASHBOARD_URL: true,
  CALENDAR_SERVICE_URL: true,
  MEDIA_BUCKET: true,
  MARKETING_SITE_URL: true,
  SIGNUP_URL: true,
  WHITE_LABEL_PROGRAM_URL: true,
  SUPPORT_PORTAL_URL: true,
  SUPPORT_EMAIL: true,
  HELP_CENTER_BASE_URL: true,
  VIDEO_TUTORIALS_URL: true,
  PRIVACY_POLICY_URL: true,
  TERMS_OF_SERVICE_URL: true,
  IOS_APP_STORE_URL: true,
  ANDROID_APP_STORE_URL: true,
  STAGING_API_URL: true,
  STAGING_API_ORIGIN: true,
  FEATURE_API_ORIGIN: true,
  QA_TUNNEL_DOMAIN: true,
  PRODUCTION_WEB_HOSTS: true,
  STAGING_WEB_HOSTS: true,
  OTHER_OWN_WEB_HOSTS: true,
  PRODUCTION_API_HOSTS: true,
  STAGING_API_HOSTS: true,
  PREVIEW_HOSTING_DOMAIN: true,
  PRODUCTION_PREVIEW_HOSTS: true,
  PRODUCT_IMAGE_HOSTS: true,
  IMAGE_STORAGE_DOMAINS: true,
  AVATAR_ALLOWED_HOSTS: true,
}

/**
 * The last piece is a single letter: "MEDIA" gives ME, ED, DI, IA and A. The set drops repeated
 * pairs.
 */
const pairsOf = (name: string) => new Set(Array.from(name, (_, index) => name.slice(index, index + 2)))

/** How alike two names are, from 0 to 1: by the pairs of letters that both have. */
function likeness(one: string, other: string): number {
  const [pairs, others] = [pairsOf(one), pairsOf(other)]
  // Shared pairs count twice because both names have them. "ABC" (AB, BC, C) and "ABD" (AB, BD, D)
  // share one pair: 2 / 6, about 0.33. An empty name scores 0 and doesn't divide by zero, since
  // the known name has pairs.
  return (2 * [...pairs].filter((pair) => others.has(pair)).length) / (pairs.size + others.size)
}

function nearestTo(name: string): string {
  // The known names are upper case, so "web_fonts_url" finds WEB_FONTS_URL with a likeness of 1.
  const wanted = name.toUpperCase()
  // Sorts the most alike first. There is no lower bound, so even a name that resembles nothing
  // gets a suggestion; ties keep the order of NAMES.
  const [nearest] = Object.keys(NAMES).sort((a, b) => likeness(wanted, b) - likeness(wanted, a))
  return nearest ?? ''
}

/**
 * Reads the page settings that somebody has written for their platform, a JSON record. A mistake
 * ends the command with a sentence: the pages would ignore it silently, and talk to another
 * platform.
 */
export function readOwnSettings(text = process.env.HALVO_SETTINGS): BuildSettings {
  let settings: unknown
  try {
    // A missing or empty text means no settings of one's own, and gives an empty record.
    settings = JSON.parse(text || '{}')
  } catch {
    // The refusal below also covers a text that is not JSON.
  }
  if (!isRecord(settings))
    throw new StartProblem('HALVO_SETTINGS must be a JSON record such as {"STUDIO_SIGNUP_DISABLED":""}.')
  for (const [name, value] of Object.entries(settings)) {
    // Checks own keys only, so that inherited names such as "constructor" are refused, too.
    if (!Object.hasOwn(NAMES, name))
      throw new StartProblem(`HALVO_SETTINGS has no "${name}". Did you mean "${nearestTo(name)}"?`)
    // An empty string passes, but true or 1 without quotes doesn't.
    if (typeof value !== 'string')
      throw new StartProblem(`"${name}" in HALVO_SETTINGS must be a text: put it in quotes.`)
  }
  // Holds just the names that were given; no defaults are filled in here.
  return settings
}
