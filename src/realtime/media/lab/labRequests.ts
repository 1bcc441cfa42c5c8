import type { MediaUid } from '@protocol/mediaUids'
import { requestJson } from '@/lib/api/requestJson'

/* The test controls of the local platform; they lie beside its API, not below it. */
const post = <Content>(path: string, body: unknown) =>
  requestJson<Content>(path, { method: 'POST', body, base: `${window.location.origin}/local` })

export const fetchLabToken = (seat: { channel: string; uid: MediaUid; role: 'host' | 'audience' }) =>
  post<{ token: string; appId: string }>('/media-token', seat)

/** Faults are named as in `local-platform/live/media/mediaSwitches.ts`. */
export const askForFault = (fault: Record<string, unknown>) => post('/faults', fault)

export const clearFaults = () =>
  requestJson('/faults', { method: 'DELETE', base: `${window.location.origin}/local` })
