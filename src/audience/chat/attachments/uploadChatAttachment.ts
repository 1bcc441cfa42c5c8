/*
 * Sends a chat file to the server and turns the answer into the image or file field of a message.
 * The request carries the sender's ids and credentials as headers and the file as form data. A
 * watchdog timer runs from the moment of sending and is restarted by each sign of movement in
 * either direction, so only silence ends an upload early. What the server says about name, type
 * and size comes first, and the local file fills the gaps.
 */
import { numberOrNull, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { chatFileTypeOf, isChatImage } from '@protocol/room/chatFiles'
import { formDataOf } from '@/lib/api/integrations/uploads'
import { translate } from '@/lib/language/translate'
import { getAuthToken } from '@/lib/session/tokenStore'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import type { ChatMessage } from '../messages/chatMessage'

/** An upload may take as long as it likes, but not stand still for this long. */
const STALLED_AFTER_MS = 60_000

interface Sender {
  meetingId: string
  participantId: string
}

/**
 * Headers without a value are left out instead of sent empty; the placeholder id current-user
 * counts as no participant.
 */
function headersOf({ meetingId, participantId }: Sender): Record<string, string> {
  const token = getAuthToken()
  return {
    ...(token && { Authorization: `Bearer ${token}` }),
    'X-Halvo-Meeting-Id': meetingId,
    ...(participantId && participantId !== 'current-user' && { 'X-Halvo-Participant-Id': participantId }),
    ...admissionGrantHeaders(meetingId),
  }
}

/** Not `fetch`: only this kind of request tells of an upload's progress. */
function post(file: File, sender: Sender): Promise<AnyRecord> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    let watchdog: ReturnType<typeof setTimeout> | undefined
    const keepWatching = () => {
      clearTimeout(watchdog)
      watchdog = setTimeout(() => {
        // The rejection comes before the abort, which fires neither load nor error and would leave
        // the promise open by itself.
        reject(new Error(translate('The upload stopped responding. Your draft is saved. Please try again.')))
        request.abort()
      }, STALLED_AFTER_MS)
    }
    // The load event of the upload half means the body has been sent, so the server then gets a
    // full wait of its own to answer.
    for (const name of ['progress', 'load']) request.upload.addEventListener(name, keepWatching)
    for (const name of ['progress', 'readystatechange']) request.addEventListener(name, keepWatching)
    request.addEventListener('loadend', () => clearTimeout(watchdog))
    request.addEventListener('error', () =>
      reject(
        new Error(
          translate(
            "We couldn't confirm the upload. Check your connection and try again. Your draft is saved.",
          ),
        ),
      ),
    )
    request.addEventListener('load', () => {
      const { status, statusText } = request
      const answer = recordOf(request.response)
      // A 2xx status is not enough: the answer must name an address and must not say success:
      // false. A missing success field is accepted.
      if (status >= 200 && status < 300 && answer.success !== false && textOf(answer.url)) resolve(answer)
      else reject(new Error(textOf(answer.message) || statusText || translate('Upload failed')))
    })
    request.open('POST', `${API_BASE_URL}/upload/chat`)
    request.responseType = 'json'
    // Headers can only be set after open, hence the order here.
    for (const [name, value] of Object.entries(headersOf(sender))) request.setRequestHeader(name, value)
    // Starts the first wait, so a request that shows no sign of life at all is given up too.
    keepWatching()
    request.send(formDataOf({ meetingId: sender.meetingId, file }))
  })
}

/**
 * Stores a file for the room, and returns it as the fields of a message. Rejects with a sentence
 * for the person.
 */
export async function uploadChatAttachment(
  file: File,
  sender: Sender,
): Promise<Pick<ChatMessage, 'image' | 'file'>> {
  const answer = await post(file, sender)
  const url = textOf(answer.url)
  const name = textOf(answer.fileName) || file.name || 'attachment'
  const type = textOf(answer.fileType) || chatFileTypeOf(file.name) || file.type || null
  // Either the type or the name is enough to make it a picture, which then keeps only its address.
  // Anything else keeps name, type and size as well.
  if (type?.startsWith('image/') || isChatImage(name)) return { image: url }
  return { file: { url, name, type, size: numberOrNull(answer.fileSize) ?? file.size } }
}
