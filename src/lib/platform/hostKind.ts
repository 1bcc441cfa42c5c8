interface ShellPage {
  location: Location
  halvoDesktop?: { isDesktopShell?: unknown }
  /** The phone runtime's page object. */
  NativeRuntime?: { isNativePlatform?: () => unknown }
}

/** Pages of the desktop shell and of the phone app come from these schemes, not from a web server. */
const DESKTOP_SHELL_SCHEME = 'halvo-studio:'
const PHONE_SHELL_SCHEME = 'halvo-phone:'

function askPage(question: (page: ShellPage) => boolean): boolean {
  if (typeof window === 'undefined') return false
  try {
    return question(window as unknown as ShellPage)
  } catch {
    return false
  }
}

export function isPhoneShellHost(): boolean {
  return askPage(
    (page) =>
      page.location.protocol === PHONE_SHELL_SCHEME || page.NativeRuntime?.isNativePlatform?.() === true,
  )
}

export function isDesktopShellHost(): boolean {
  return askPage(
    (page) => page.location.protocol === DESKTOP_SHELL_SCHEME || page.halvoDesktop?.isDesktopShell === true,
  )
}

/** Whether this page runs inside an app of ours rather than in a browser. */
export function isNativeShellHost(): boolean {
  return isPhoneShellHost() || isDesktopShellHost()
}
