/*
 * Generates, uploads, lists and deletes virtual backgrounds through the API. Generating and
 * uploading both run the server's record through `withBothIds`, then return the answer's fields
 * with the finished `background` beside them. Uploads send form data by `requestJson`, while the
 * other calls go through `apiRequest`.
 */
import { isRecord, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import { textField, unwrapList, unwrapRecord } from '@/lib/api/answers'
import { refusalIn } from '@/lib/api/ApiError'
import { apiRequest, normalizeApiRecord } from '@/lib/api/apiRequest'
import { formDataOf } from '@/lib/api/integrations/uploads'
import { requestJson } from '@/lib/api/requestJson'
import { handleRoomMoved } from '@/lib/api/roomMoved'
import { text } from '@/lib/language/translate'
import { SESSION_REQUIRED_MESSAGE } from '@/lib/session/tokenStore'

export interface VirtualBackground extends AnyRecord {
  id: string
  _id: string
  url?: string
  isCustom?: boolean
  isAI?: boolean
}

const UPLOAD_FAILED = text('Virtual background upload failed')

/** What the server says of a refused upload, where its words are for people; empty for any other failure. */
export function serverMessage(error: unknown): string {
  const refusal = refusalIn(error)
  if (refusal?.status === 401) return SESSION_REQUIRED_MESSAGE
  // A message is passed on only from a refusal below 500 whose payload has `success: false`; a 404
  // without that field gives an empty text, so the caller needs words of its own.
  const isWorded = refusal !== null && refusal.status < 500 && refusal.payload.success === false
  return isWorded ? trimmedTextOf(refusal.payload.message) : ''
}

function withBothIds(record: AnyRecord): VirtualBackground {
  // A record with only `_id: 'a'` gets `id: 'a'` too, and the other way round. Where both were
  // sent, each keeps its value.
  const id = record.id ?? record._id
  return { ...record, id, _id: record._id ?? id } as VirtualBackground
}

/** The address of a picture that the server made, under whichever name it came. */
export const imageUrlOf = (answer: AnyRecord): string => textField(answer, 'image_url', 'imageUrl', 'url')

/**
 * The answer is spread first, so the given address replaces whatever it held under these three
 * names.
 */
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
  // The drawn record's own address comes before one at the top level of the answer.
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
  // With `failsOn: 'status'`, a JSON answer with a good status is accepted even if it says
  // `success: false`.
  const request = requestJson('/virtual-backgrounds/upload', {
    method: 'POST',
    body: formDataOf({ background: file, roomId }),
    timeoutMs: null,
    failsOn: 'status',
    fallbackText: UPLOAD_FAILED,
  })
  // A moved room is handled on the side; the error is thrown on in every case, so the caller still
  // sees the upload fail.
  const answer = await request.catch((error: unknown) => {
    const refusal = refusalIn(error)
    if (refusal?.status === 409 && refusal.payload.error === 'room_moved') handleRoomMoved()
    throw error
  })
  const record = normalizeApiRecord(answer) as AnyRecord
  // Set after the spread, so an uploaded background counts as custom whatever the server sent.
  const background = withBothIds({ ...unwrapRecord(record), isCustom: true })
  return { ...record, background }
}

export const listVirtualBackgrounds = async ({ roomId }: { roomId: string }): Promise<VirtualBackground[]> =>
  unwrapList(await apiRequest('GET', `/virtual-backgrounds/room/${encodeURIComponent(roomId)}`))

export const deleteVirtualBackground = ({ id }: { id: string }): Promise<AnyRecord> =>
  apiRequest<AnyRecord>('DELETE', `/virtual-backgrounds/${encodeURIComponent(id)}`)
