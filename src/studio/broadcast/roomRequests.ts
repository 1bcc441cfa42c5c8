import { requestJson, type JsonRequest } from '@/lib/api/requestJson'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import type { Studio } from '../state/Studio'

export const roomKeyOf = (studio: Studio): string => studio.entry.get().room.key

/**
 * Sends a request as host or co-host. The admission grant identifies co-hosts without an account.
 */
export const askAsManager = (studio: Studio, path: string, request: JsonRequest = {}) =>
  requestJson(path, {
    method: request.body === undefined ? 'GET' : 'POST',
    ...request,
    headers: { ...admissionGrantHeaders(roomKeyOf(studio)), ...request.headers },
  })
