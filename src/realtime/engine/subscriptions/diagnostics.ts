import { createLiveRecord, type Live } from '@/lib/live/Live'
import { isRecorderMode } from '@/lib/live/recorderMode'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

const OFF_WORDS = ['false', '0', 'off', 'no', 'disable', 'disabled']
const RECORDER_SUBS_LOG_CAPACITY = 200

/** Whether the subscription manager is in charge. Otherwise it only plans, and the direct path subscribes. */
export const isSubscriptionDiagnosticsEnabled = (): boolean =>
  !OFF_WORDS.includes((BUILD_ENV.SUBSCRIPTION_MANAGER ?? '').trim().toLowerCase())

export interface SubscriptionDiagnostics {
  enabled: boolean
  /** The last pass only planned. */
  dryRun: boolean
  desiredAudio: number
  desiredVideo: number
  actualAudio: number
  actualVideo: number
  evictions: number
  subscribeFailures: number
  activeSpeakers: number
  visibleCount: number
  lastError: string | null
  updatedAt: number
}

declare global {
  interface Window {
    __halvoSubsDiag?: SubscriptionDiagnostics
  }
}

const record = createLiveRecord<SubscriptionDiagnostics>({
  enabled: isSubscriptionDiagnosticsEnabled(),
  dryRun: true,
  desiredAudio: 0,
  desiredVideo: 0,
  actualAudio: 0,
  actualVideo: 0,
  evictions: 0,
  subscribeFailures: 0,
  activeSpeakers: 0,
  visibleCount: 0,
  lastError: null,
  updatedAt: 0,
})

/** How the last subscription pass of this page went; support reads it as `window.__halvoSubsDiag`. */
export const subscriptionDiagnostics: Live<SubscriptionDiagnostics> = record

export function publishSubscriptionDiagnostics(fields: Partial<SubscriptionDiagnostics>) {
  record.patch({ ...fields, updatedAt: Date.now() })
  if (typeof window !== 'undefined') window.__halvoSubsDiag = record.get()
}

type LogScope = 'stream-type' | 'fallback'

/** Writes each change of a stream choice to the recorder's console, the only place where it can be seen. */
export function createRecorderSubscriptionLog(isOn = isRecorderMode()) {
  const written = new Map<string, string>()
  const calls: { scope: LogScope; uidKey: string; tier: string; extra: object }[] = []
  return {
    calls,
    recorderTelemetry(scope: LogScope, uidKey: string, tier: string, extra: object = {}) {
      if (!isOn) return
      const details = JSON.stringify(extra)
      if (written.get(`${scope}:${uidKey}`) === tier + details) return
      written.set(`${scope}:${uidKey}`, tier + details)
      if (calls.push({ scope, uidKey, tier, extra }) > RECORDER_SUBS_LOG_CAPACITY) calls.shift()
      // oxlint-disable-next-line no-console -- the page's logger drops information
      console.info(`[recorder-subs] ${scope} uid=${uidKey} tier=${tier}`, details)
    },
    clearEntry: (scope: LogScope, uidKey: string) => void written.delete(`${scope}:${uidKey}`),
    clearAll: () => written.clear(),
  }
}
