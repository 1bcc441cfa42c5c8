import type { AnyRecord } from '@protocol/fields'
import { queryOf, unwrapList, unwrapRecord } from '@/lib/api/answers'
import { apiRequest } from '@/lib/api/apiRequest'

const BINDINGS = '/scene-overlay-bindings'

const scenePath = (sceneId: string, ...parts: string[]): string =>
  [`${BINDINGS}/scenes`, ...[sceneId, ...parts].map(encodeURIComponent)].join('/')

interface InRoom {
  roomId?: string
}

const roomQuery = ({ roomId }: InRoom): string => queryOf({ roomId: roomId || undefined })

/** Which overlays a scene shows. */
export const sceneOverlayBindingsApi = {
  listByRoom: async <Binding = AnyRecord>(roomId?: string | null): Promise<Binding[]> =>
    roomId ? unwrapList(await apiRequest('GET', BINDINGS + queryOf({ roomId }))) : [],

  list: async <Binding = AnyRecord>(sceneId?: string | null, room: InRoom = {}): Promise<Binding[]> =>
    sceneId ? unwrapList(await apiRequest('GET', scenePath(sceneId) + roomQuery(room))) : [],

  add: async <Binding = AnyRecord>(
    sceneId: string,
    overlayId: string,
    { roomId, isVisible = true }: InRoom & { isVisible?: boolean } = {},
  ): Promise<Binding | null> =>
    unwrapRecord(await apiRequest('POST', scenePath(sceneId), { overlayId, roomId, is_visible: isVisible })),

  remove: <Answer = AnyRecord>(sceneId: string, overlayId: string, room: InRoom = {}): Promise<Answer> =>
    apiRequest<Answer>('DELETE', scenePath(sceneId, overlayId) + roomQuery(room)),

  setVisibility: async <Binding = AnyRecord>(
    sceneId: string,
    overlayId: string,
    visible: boolean,
    room: InRoom = {},
  ): Promise<Binding | null> =>
    unwrapRecord(
      await apiRequest('PATCH', scenePath(sceneId, overlayId, 'visibility') + roomQuery(room), {
        is_visible: visible,
      }),
    ),
} as const
