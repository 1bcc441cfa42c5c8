import { recordOf, type AnyRecord } from '@protocol/fields'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { readStudioRoom } from '../../gate/lookups/lookUpRoom'
import { createTestStudio } from '../../testing/createTestStudio'
import { scenesOf } from '../scenes/StudioScenes'

/** The id of the stored scene or element with this one-character name. */
export const idOf = (name: string) => name.repeat(24)

interface TestShow {
  /** The stored scenes in their order. Each name is a hexadecimal digit. */
  scenes?: Record<string, AnyRecord>
  elements?: AnyRecord[]
  sessionType?: string
  /** The status with which a write is refused; none lets it pass. */
  refuses?: (path: string, body: AnyRecord) => number | false
}

/** For tests: a host whose room takes every change, over an API that stores scenes. */
export async function createTestShow({
  scenes = {},
  elements = [],
  sessionType = 'meeting',
  refuses,
}: TestShow) {
  const stored: AnyRecord[] = Object.entries(scenes).map(([name, scene], order) => ({
    id: idOf(name),
    name,
    order,
    ...scene,
  }))
  const requests = fakeApi({
    'GET /element/all-elements': () => ({ folders: [{ id: idOf('0'), elements }] }),
    '*': ({ method, path, body }) => {
      if (method === 'GET') return stored
      const status = refuses?.(path, recordOf(body))
      if (status) return refusal(status, { message: 'No.' })
      if (method === 'POST') stored.push({ id: idOf(String(stored.length)) })
      const scene = method === 'POST' ? stored.at(-1) : stored.find(({ id }) => path.endsWith(String(id)))
      return Object.assign(scene ?? {}, body)
    },
  })
  const { studio, room } = createTestStudio({
    as: 'host',
    entry: { room: { ...readStudioRoom('demo'), documentId: idOf('9') } },
    room: { sessionType, participantId: 'me' },
  })
  const others = (type: unknown) => room.get().activeElements.filter((element) => element.type !== type)
  room.patch({
    snapshot: { ...room.get().snapshot, participants: { me: { participantId: 'me' } } } as never,
    emitSceneChange: async (activeSceneId) => {
      room.patch({ activeSceneId })
      return { ok: true }
    },
    emitElementAdd: async (element) => {
      room.patch({ activeElements: [...others(element.type), element] })
      return { ok: true }
    },
    emitElementRemove: async (_, type) => {
      room.patch({ activeElements: others(type) })
      return 'removed'
    },
  })
  const show = scenesOf(studio)
  await show.library.loaded()
  const writes = () => requests.filter(({ method }) => method !== 'GET')
  return { studio, room, show, writes, onScreen: () => show.library.find(room.get().activeSceneId)?.name }
}
