/*
 * Passes findings to the logger and the crash reporter, and keeps one call's state in a closure:
 * its id, its latest traces and the number of alerts reported. Both `info` and `warn` leave a
 * trace through `keep`; `warn` also sends a message if the finding has alerts and the budget is
 * not spent. `startCall` replaces the state, so run-up and budget begin anew.
 */
import { addDiagnosticBreadcrumb, captureDiagnosticMessage } from '@/lib/logging/diagnostics'
import { logger } from '@/lib/logging/logger'

export const MOBILE_DIAG_CATEGORY = 'mobile-diag'
const MOBILE_DIAG_SAMPLE_LIMIT = 12
const MOBILE_DIAG_ALERT_BUDGET = 5

/**
 * With a `sample`, its fields alone make up the trace; without one, the finding itself does.
 */
interface Finding {
  sample?: object
  alerts?: readonly { layer: string }[]
  [detail: string]: unknown
}

export type MobileDiagLog = ReturnType<typeof createMobileDiagLog>

/** Carries a phone's findings to the crash reporter: each as a trace, and the first alerts of a call with their run-up. */
export function createMobileDiagLog() {
  const newCall = (id: string = crypto.randomUUID()) => ({ id, runUp: [] as object[], reports: 0 })
  let call = newCall()

  function keep(level: 'info' | 'warning', message: string, finding: Finding) {
    // Nulls are left out: they would be most of the report.
    const data = Object.fromEntries(
      Object.entries(finding.sample ?? finding).filter(([, value]) => value !== null),
    )
    // The new trace is added before the cut, so the thirteenth pushes out the first, and an
    // alert's run-up ends with its own sample.
    call.runUp = [...call.runUp, data].slice(-MOBILE_DIAG_SAMPLE_LIMIT)
    addDiagnosticBreadcrumb({ category: MOBILE_DIAG_CATEGORY, level, message, data })
    return data
  }

  return {
    startCall: (id?: string): string => (call = newCall(id)).id,
    info: (message: string, finding: Finding): void => void keep('info', message, finding),
    warn(message: string, finding: Finding): void {
      logger.warn(message, finding)
      const sample = keep('warning', message, finding)
      const { alerts = [] } = finding
      if (alerts.length === 0 || call.reports >= MOBILE_DIAG_ALERT_BUDGET) return
      // Counted before sending, so `alert_index` runs from 1 to 5.
      call.reports += 1
      const layers = [...new Set(alerts.map(({ layer }) => layer))].join(',')
      captureDiagnosticMessage(`${message} [${layers}]`, {
        level: 'warning',
        tags: { mobile_diag: 'health-alert', mobile_diag_layer: layers },
        contexts: {
          mobile_diag: {
            call_id: call.id,
            alert_index: call.reports,
            alert_budget: MOBILE_DIAG_ALERT_BUDGET,
            alerts: JSON.stringify(alerts),
            ...sample,
          },
          mobile_diag_run_up: { call_id: call.id, samples: JSON.stringify(call.runUp) },
        },
      })
    },
  }
}
