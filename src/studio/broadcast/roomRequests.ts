import { requestJson, type JsonRequest } from '@/lib/api/requestJson'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import type { Studio } from '../state/Studio'

export const roomKeyOf = (studio: Studio): string => studio.entry.get().room.key

/** A request of somebody who runs the room. A co-host without an account is known by their admission. */
export const askAsManager = (studio: Studio, path: string, request: JsonRequest = {}) =>
  requestJson(path, {
    method: request.body === undefined ? 'GET' : 'POST',
    ...request,
    headers: { ...admissionGrantHeaders(roomKeyOf(studio)), ...request.headers },
  })
