export const CHAT_FILE_LIMIT_MB = 25
export const CHAT_FILE_LIMIT_BYTES = CHAT_FILE_LIMIT_MB * 1024 * 1024

const OFFICE = 'application/vnd.openxmlformats-officedocument'

/** What may be attached to a message, by the ending of its name. No SVG: it can hold a script. */
export const CHAT_FILE_TYPES: ReadonlyMap<string, string> = new Map([
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['png', 'image/png'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['pdf', 'application/pdf'],
  ['doc', 'application/msword'],
  ['docx', `${OFFICE}.wordprocessingml.document`],
  ['xls', 'application/vnd.ms-excel'],
  ['xlsx', `${OFFICE}.spreadsheetml.sheet`],
  ['ppt', 'application/vnd.ms-powerpoint'],
  ['pptx', `${OFFICE}.presentationml.presentation`],
  ['txt', 'text/plain'],
  ['csv', 'text/csv'],
])

/** The type of a file that the chat takes; null for any other. The name decides, as it does when the file is served. */
export const chatFileTypeOf = (name: string): string | null =>
  CHAT_FILE_TYPES.get(/\.([^.]+)$/.exec(name)?.[1]?.toLowerCase() ?? '') ?? null

/** Whether the file is shown as a picture. */
export const isChatImage = (name: string): boolean => chatFileTypeOf(name)?.startsWith('image/') ?? false
