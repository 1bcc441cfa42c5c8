import { getDesktopBridge } from '@/lib/platform/desktopBridge'
import { loadSanitizer } from '@/lib/safety/trustedTypes'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

const SCRIPT_TIMEOUT_MS = 10_000

export type VerificationTheme = 'dark' | 'light'

/** What the outside service takes to render its check; the names are the service's own. */
export interface CheckOptions {
  readonly sitekey: string
  readonly action: string
  readonly theme: VerificationTheme
  readonly appearance: 'interaction-only'
  readonly size: 'compact' | 'flexible'
  readonly language: 'auto'
  readonly retry: 'never'
  readonly 'refresh-expired': 'auto'
  readonly 'refresh-timeout': 'auto'
  readonly callback: (token: string) => void
  readonly 'expired-callback': () => void
  readonly 'before-interactive-callback': () => void
  readonly 'after-interactive-callback': () => void
  /** True tells the service that the error was handled. */
  readonly 'error-callback': () => boolean
  readonly 'unsupported-callback': () => void
}

interface VerificationService {
  render: (slot: HTMLElement, options: CheckOptions) => string | null | undefined
  remove: (widgetId: string) => void
}

/** Renders the check into its slot and returns the function that removes it. */
export type CheckRenderer = (slot: HTMLElement, options: CheckOptions) => () => void

const getService = () => (window as { turnstile?: VerificationService }).turnstile

let loading: Promise<VerificationService> | null = null

function addScript(address: string): Promise<VerificationService> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script')
    const fail = () => {
      clearTimeout(timer)
      script.remove()
      loading = null
      reject(new Error('The security check could not load.'))
    }
    const timer = setTimeout(fail, SCRIPT_TIMEOUT_MS)
    script.async = true
    script.addEventListener('error', fail)
    script.addEventListener('load', () => {
      const service = getService()
      if (!service) return fail()
      clearTimeout(timer)
      resolve(service)
    })
    script.src = address
    document.head.append(script)
  })
}

/** Loads the outside service's script, and returns the object that it puts on the page. */
async function loadTurnstileScript(): Promise<VerificationService> {
  if (typeof window === 'undefined') throw new Error('no window')
  loading ??= Promise.resolve(getService() ?? addScript(BUILD_ENV.VERIFICATION_SCRIPT_URL ?? ''))
  return loading
}

/** The installed desktop app solves the check in a window of its own: the service refuses pages of an app scheme. */
const renderInShell: CheckRenderer = (_, options) => {
  const { sitekey: siteKey, action, theme } = options
  const check = getDesktopBridge()?.securityCheck?.solve({ siteKey, action, theme }, (state) =>
    options[state === 'interactive' ? 'before-interactive-callback' : 'after-interactive-callback'](),
  )
  check?.token.then(options.callback, options['error-callback'])
  return () => check?.cancel()
}

export async function loadCheckRenderer(): Promise<CheckRenderer> {
  if (getDesktopBridge()?.securityCheck) return renderInShell
  const [service] = await Promise.all([loadTurnstileScript(), loadSanitizer()])
  return (slot, options) => {
    const widgetId = service.render(slot, options)
    return () => {
      if (widgetId) service.remove(widgetId)
    }
  }
}
