/**
 * The settings of one deployment. They reach the page as a JSON data block in the index page, so that one build
 * serves every deployment; the local platform and the desktop shell write that block with the functions below.
 * Everything here is public: whoever opens the page can read it. Switches are on when they are exactly "1".
 */
export interface BuildSettings {
  readonly API_URL?: string
  readonly BASE_URL?: string
  readonly HALVO_API_BASE_URL?: string
  readonly PUBLIC_APP_ORIGIN?: string
  readonly LAUNCH_MEETING_URL?: string
  readonly RECORDING_SHARE_LINK?: string
  readonly AFFILIATE_LINK_BASE_URL?: string
  readonly AFFILIATE_PROGRAM_ENABLED?: string

  /** Identity of the build; the build tool writes these three. */
  readonly HALVO_BUILD_ID?: string
  readonly HALVO_BUILD_TIME?: string
  readonly HALVO_BUILD_VERSION?: string
  /** "preview", "production", "development", or empty where the host name decides. */
  readonly HALVO_HOSTING_ENV?: string
  readonly CRASH_REPORT_ENV?: string

  readonly STUDIO_PASSWORD_RESET_NOTICE?: string
  readonly STUDIO_SIGNUP_DISABLED?: string
  readonly STUDIO_TESTERS?: string
  /** Features that the build has switched off and this deployment wants, separated by blanks: "SCENES OVERLAYS". */
  readonly ENABLED_FEATURES?: string
  readonly DISABLE_MOBILE_THERMAL?: string
  /** "1" makes `phoneStageLayout` leave every layout as it is. */
  readonly DISABLE_MOBILE_LAYOUT?: string
  /** "1" lets phones, too, play the inaudible tone that keeps a tab from being throttled. */
  readonly MOBILE_TAB_KEEPALIVE?: string
  /** Phones send a second, smaller camera stream beside the full one. */
  readonly MOBILE_DUAL_STREAM?: string
  /** Recordings play with their loudness evened out. */
  readonly PLAYBACK_LOUDNESS?: string
  readonly INTERFACE_LOCALES?: string
  /** "0" turns a watchdog of the media engine off. */
  readonly STUCK_VIDEO_WATCHDOG?: string
  readonly REMOTE_AUDIO_WATCHDOG?: string
  /** "0" keeps phones from lowering their video load, and from reporting how their calls go. */
  readonly THERMAL_GOVERNOR?: string
  readonly MOBILE_CALL_DIAGNOSTICS?: string
  /**
   * Where logs of live pages are sent that were opened with `?debug=1`. Without it nothing is
   * recorded.
   */
  readonly DEBUG_COLLECTOR_URL?: string
  /** A clip of about five seconds that covers the way into a room; without it there is no intro. */
  readonly JOIN_INTRO_URL?: string
  /** "off" subscribes remote media directly, without a budget. */
  readonly SUBSCRIPTION_MANAGER?: string

  /** Keys and addresses of outside services. */
  readonly WEB_FONTS_URL?: string
  /** Folders with the built-in sounds, and with the pictures of the seasonal overlay packs. */
  readonly SOUND_LIBRARY_URL?: string
  readonly OVERLAY_PICTURES_URL?: string
  /** The script of the human-verification service. */
  readonly VERIFICATION_SCRIPT_URL?: string
  readonly AGORA_APP_ID?: string
  /** Folder with the effect extensions of the vendor's media network. */
  readonly MEDIA_EFFECTS_URL?: string
  readonly AGORA_CHAT_APP_KEY?: string
  readonly STRIPE_PUBLIC_KEY?: string
  /** Where streaming services take a stream in. */
  readonly YOUTUBE_INGEST_URL?: string
  readonly FACEBOOK_INGEST_URL?: string
  readonly TWITCH_INGEST_URL?: string
  readonly LINKEDIN_INGEST_URL?: string
  readonly YOUTUBE_DASHBOARD_URL?: string
  readonly FACEBOOK_DASHBOARD_URL?: string
  readonly TWITCH_DASHBOARD_URL?: string
  readonly LINKEDIN_DASHBOARD_URL?: string
  readonly X_DASHBOARD_URL?: string
  /** The web calendar that "Add to Calendar" opens. */
  readonly CALENDAR_SERVICE_URL?: string
  /** The storage bucket of the platform's own files. */
  readonly MEDIA_BUCKET?: string
  readonly MARKETING_SITE_URL?: string
  readonly SIGNUP_URL?: string
  readonly WHITE_LABEL_PROGRAM_URL?: string
  readonly SUPPORT_PORTAL_URL?: string
  readonly SUPPORT_EMAIL?: string
  readonly HELP_CENTER_BASE_URL?: string
  readonly VIDEO_TUTORIALS_URL?: string
  readonly PRIVACY_POLICY_URL?: string
  readonly TERMS_OF_SERVICE_URL?: string
  readonly IOS_APP_STORE_URL?: string
  readonly ANDROID_APP_STORE_URL?: string

  /** Which API a preview or feature deployment talks to. */
  readonly STAGING_API_URL?: string
  readonly STAGING_API_ORIGIN?: string
  readonly FEATURE_API_ORIGIN?: string
  readonly QA_TUNNEL_DOMAIN?: string

  /** Lists of host names, separated by blanks. */
  readonly PRODUCTION_WEB_HOSTS?: string
  readonly STAGING_WEB_HOSTS?: string
  readonly OTHER_OWN_WEB_HOSTS?: string
  readonly PRODUCTION_API_HOSTS?: string
  readonly STAGING_API_HOSTS?: string
  readonly PREVIEW_HOSTING_DOMAIN?: string
  readonly PRODUCTION_PREVIEW_HOSTS?: string
  readonly PRODUCT_IMAGE_HOSTS?: string
  readonly IMAGE_STORAGE_DOMAINS?: string
  readonly AVATAR_ALLOWED_HOSTS?: string
}

export const SETTINGS_BLOCK_ID = 'halvo-settings'

/** The settings that follow from where the web app and its API live. An API base of "/api" means the page's own origin. */
export function settingsForDeployment(publicOrigin: string, apiBase: string): BuildSettings {
  return {
    API_URL: apiBase,
    BASE_URL: apiBase,
    HALVO_API_BASE_URL: apiBase,
    PUBLIC_APP_ORIGIN: publicOrigin,
    AFFILIATE_LINK_BASE_URL: publicOrigin,
    LAUNCH_MEETING_URL: `${publicOrigin}/meeting`,
    RECORDING_SHARE_LINK: `${publicOrigin}/recording-preview`,
  }
}

/** The settings of a page, unless its deployment has others. */
export const SHIPPED_SETTINGS: BuildSettings = {
  ...settingsForDeployment('https://app.halvo.example', 'https://api.halvo.example/api'),
  AFFILIATE_PROGRAM_ENABLED: 'true',
  HALVO_BUILD_VERSION: '1.0.0',
  HALVO_HOSTING_ENV: '',
  CRASH_REPORT_ENV: 'desktop-production',
  STUDIO_PASSWORD_RESET_NOTICE: '1',
  STUDIO_SIGNUP_DISABLED: '1',
  INTERFACE_LOCALES: '1',
  SOUND_LIBRARY_URL: '/sounds',
  OVERLAY_PICTURES_URL: '/overlay-packs',
  WEB_FONTS_URL:
    'https://fonts.googleapis.com/css2?family=DM+Sans:wght@400..700&family=Open+Sans:wght@400;600;700&family=Plus+Jakarta+Sans:wght@400..700&family=Raleway:wght@600..800&family=Sora:wght@400..700&display=swap',
  VERIFICATION_SCRIPT_URL: 'https://challenges.cloudflare.com/turnstile/v0/api.js?render=explicit',
  YOUTUBE_INGEST_URL: 'rtmp://a.rtmp.youtube.com/live2',
  FACEBOOK_INGEST_URL: 'rtmps://live-api-s.facebook.com:443/rtmp/',
  TWITCH_INGEST_URL: 'rtmp://live.twitch.tv/app',
  LINKEDIN_INGEST_URL: 'rtmps://live.linkedin.com:443/live/',
  YOUTUBE_DASHBOARD_URL: 'https://studio.youtube.com',
  FACEBOOK_DASHBOARD_URL: 'https://www.facebook.com/live/producer',
  TWITCH_DASHBOARD_URL: 'https://dashboard.twitch.tv/settings/stream',
  LINKEDIN_DASHBOARD_URL: 'https://www.linkedin.com/video/golive/manage/',
  X_DASHBOARD_URL: 'https://studio.x.com/producer',
  CALENDAR_SERVICE_URL: 'https://calendar.google.com',
  MEDIA_BUCKET: 'halvo-media',
  MARKETING_SITE_URL: 'https://halvo.example',
  SIGNUP_URL: 'https://halvo.example/signup',
  WHITE_LABEL_PROGRAM_URL: 'https://halvo.example/white-label',
  SUPPORT_EMAIL: 'support@halvo.example',
  HELP_CENTER_BASE_URL: 'https://help.halvo.example/',
  PRIVACY_POLICY_URL: 'https://halvo.example/privacy-policy',
  TERMS_OF_SERVICE_URL: 'https://halvo.example/terms-of-service',
  STAGING_API_URL: 'https://api.staging.halvo.example/api',
  QA_TUNNEL_DOMAIN: 'qa-tunnel.halvo.example',
  PRODUCTION_WEB_HOSTS:
    'app.halvo.example halvo-studio.preview.halvo.example halvo-studio-main.preview.halvo.example',
  STAGING_WEB_HOSTS: 'staging.halvo.example',
  OTHER_OWN_WEB_HOSTS: 'halvo.example dev.halvo.example stage.halvo.example',
  PRODUCTION_API_HOSTS: 'api.halvo.example api-live.halvo.example',
  STAGING_API_HOSTS: 'api.staging.halvo.example api-next.staging.halvo.example',
  PREVIEW_HOSTING_DOMAIN: 'preview.halvo.example',
  PRODUCTION_PREVIEW_HOSTS: 'halvo-studio.preview.halvo.example halvo-studio-main.preview.halvo.example',
  PRODUCT_IMAGE_HOSTS: 'halvo.example app.halvo.example staging.halvo.example',
  IMAGE_STORAGE_DOMAINS: 'digitaloceanspaces.com amazonaws.com',
}

/** Later settings win; a setting that is not a text is left out, an empty text switches a shipped one off. */
export function mergeSettings(...layers: readonly unknown[]): BuildSettings {
  const merged: Record<string, string> = {}
  for (const layer of layers) {
    if (typeof layer !== 'object' || layer === null) continue
    for (const [name, value] of Object.entries(layer)) {
      if (typeof value === 'string') merged[name] = value
    }
  }
  return merged
}

/**
 * A deployment's own settings over the shipped ones. Addresses that it doesn't name are made from
 * its own origin and API.
 */
export function completeSettings(own: BuildSettings = {}): BuildSettings {
  const { PUBLIC_APP_ORIGIN = '', API_URL = '' } = mergeSettings(SHIPPED_SETTINGS, own)
  return mergeSettings(SHIPPED_SETTINGS, settingsForDeployment(PUBLIC_APP_ORIGIN, API_URL), own)
}

/** The script element that carries the settings in the index page; "<" is escaped, so that no value can end it. */
export function renderSettingsBlock(settings: BuildSettings): string {
  const json = JSON.stringify(settings).replaceAll('<', String.raw`\u003c`)
  return `<script type="application/json" id="${SETTINGS_BLOCK_ID}">${json}</script>`
}

/** Reads the content of a settings block; anything unreadable counts as no settings. */
export function parseSettingsBlock(content: string | null | undefined): BuildSettings {
  try {
    return mergeSettings(JSON.parse(content || '{}'))
  } catch {
    return {}
  }
}

/**
 * The index page with these settings on top of those it already carries (the build writes its identity there).
 * A page without a block gets one at the start of its head, before any boot script.
 */
export function withPageSettings(html: string, settings: BuildSettings): string {
  const existing = new RegExp(`<script type="application/json" id="${SETTINGS_BLOCK_ID}">([^<]*)</script>`)
  const block = renderSettingsBlock(mergeSettings(parseSettingsBlock(existing.exec(html)?.[1]), settings))
  if (existing.test(html)) return html.replace(existing, () => block)
  return html.replace(/<head[^>]*>/i, (head) => head + block)
}
