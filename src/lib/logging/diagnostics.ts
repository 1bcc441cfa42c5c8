type DiagnosticLevel = 'debug' | 'info' | 'warning' | 'error'

type Details = Readonly<Record<string, unknown>>

export interface Breadcrumb {
  category: string
  message?: string
  level?: DiagnosticLevel
  type?: string
  data?: Details
}

export interface ReportDetails {
  level?: DiagnosticLevel
  tags?: Readonly<Record<string, string>>
  extra?: Details
  contexts?: Readonly<Record<string, Details>>
  /** The report must not tell who sent it: the reporter leaves out user, request and breadcrumbs. */
  isAnonymous?: boolean
}

/** The crash reporter's page object. A deployment without one reports nothing. */
export interface CrashReporter {
  captureMessage?: (message: string, details: ReportDetails) => void
  captureException?: (error: unknown, details: ReportDetails) => void
  addBreadcrumb?: (breadcrumb: Breadcrumb) => void
}

declare global {
  interface Window {
    halvoCrashReporter?: CrashReporter
  }
}

export function getCrashReporter(): CrashReporter | null {
  return (typeof window === 'undefined' ? null : window.halvoCrashReporter) ?? null
}

/** Reporting is a service to us, never a reason for the page to fail. */
function report(send: (reporter: CrashReporter) => void): void {
  try {
    const reporter = getCrashReporter()
    if (reporter) send(reporter)
  } catch {
    // The reporter failed; there is nobody left to tell.
  }
}

/** Sends one message to the crash reporter. Nothing secret may be in it. */
export function captureDiagnosticMessage(message: string, details: ReportDetails = {}): void {
  report((reporter) => reporter.captureMessage?.(message, details))
}

export function captureDiagnosticError(error: unknown, details: ReportDetails = {}): void {
  report((reporter) => reporter.captureException?.(error, details))
}

/** Leaves a trace that the next report carries along. */
export function addDiagnosticBreadcrumb(breadcrumb: Breadcrumb): void {
  report((reporter) => reporter.addBreadcrumb?.(breadcrumb))
}
