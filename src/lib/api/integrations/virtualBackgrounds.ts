import { isRecord, type AnyRecord } from '@protocol/fields'
import { textField, unwrapList, unwrapRecord } from '@/lib/api/answers'
import { apiRequest, normalizeApiRecord } from '@/lib/api/apiRequest'
import { formOf } from '@/lib/api/integrations/uploads'
import { handleRoomMoved } from '@/lib/api/roomMoved'
import { text } from '@/lib/language/translate'
import { ApiError } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
import { SESSION_REQUIRED_MESSAGE } from '@/lib/session/tokenStore'

export interface VirtualBackground extends AnyRecord {
  id: string
  _id: string
  url?: string
  isCustom?: boolean
  isAI?: boolean
}

/** A refused upload; `serverMessage` is set when the server's own words may be shown. */
class BackgroundUploadError extends Error {
  override readonly name = 'BackgroundUploadError'
  readonly status: number
  readonly code: string | undefined
  readonly serverMessage: string | undefined

  constructor(refusal: ApiError) {
    const { status, code, payload } = refusal
    const isRefusal = payload.success === false
    const reason = isRefusal && typeof payload.message === 'string' ? payload.message.trim() : ''
    super(reason || text('Virtual background upload failed'), { cause: refusal })
    this.status = status
    this.code = isRefusal ? code : undefined
    this.serverMessage = status === 401 ? SESSION_REQUIRED_MESSAGE : (status < 500 && reason) || undefined
  }
}

function withBothIds(record: AnyRecord): VirtualBackground {
  const id = record.id ?? record._id
  return { ...record, id, _id: record._id ?? id } as VirtualBackground
}

/** The address of a picture that the server made, under whichever name it came. */
export const imageUrlOf = (answer: AnyRecord): string => textField(answer, 'image_url', 'imageUrl', 'url')

export const withImageUrl = (
  answer: AnyRecord,
  url: string,
): AnyRecord & { image_url: string; url: string } => ({
  ...answer,
  image_url: url,
  imageUrl: url,
  url,
})

/** Has a background drawn from a description. */
export async function generateBackground(params: object) {
  const answer = await apiRequest<AnyRecord>('POST', '/openai/generate-background', params)
  const drawn = [answer.background, answer.data].find(isRecord) ?? {}
  const url = textField(drawn, 'url') || imageUrlOf(answer)
  const background = withBothIds({
    ...drawn,
    url: drawn.url || url,
    isCustom: drawn.isCustom ?? true,
    isAI: drawn.isAI ?? true,
  })
  return { ...withImageUrl(answer, url), background }
}

/** Stores a picture as a background of a room. */
export async function uploadVirtualBackground({ file, roomId }: { file: Blob; roomId: string }) {
  try {
    const answer = await requestJson('/virtual-backgrounds/upload', {
      method: 'POST',
      body: formOf({ background: file, roomId }),
      timeoutMs: null,
      failsOn: 'status',
    })
    const record = normalizeApiRecord(answer) as AnyRecord
    const background = withBothIds({ ...unwrapRecord(record), isCustom: true })
    return { ...record, background }
  } catch (error) {
    if (!(error instanceof ApiError) || error.status === 0) throw error
    if (error.status === 409 && error.payload.error === 'room_moved') handleRoomMoved()
    throw new BackgroundUploadError(error)
  }
}

export const listVirtualBackgrounds = async ({ roomId }: { roomId: string }): Promise<VirtualBackground[]> =>
  unwrapList(await apiRequest('GET', `/virtual-backgrounds/room/${encodeURIComponent(roomId)}`))

export const deleteVirtualBackground = ({ id }: { id: string }): Promise<AnyRecord> =>
  apiRequest<AnyRecord>('DELETE', `/virtual-backgrounds/${encodeURIComponent(id)}`)
