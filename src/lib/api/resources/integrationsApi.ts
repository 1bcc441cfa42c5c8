import type { AnyRecord } from '@protocol/fields'
import { apiRequest } from '@/lib/api/apiRequest'
import { readModelJson } from '@/lib/api/integrations/modelAnswer'
import { uploadFile } from '@/lib/api/integrations/uploads'
import {
  deleteVirtualBackground,
  generateBackground,
  imageUrlOf,
  listVirtualBackgrounds,
  uploadVirtualBackground,
  withImageUrl,
} from '@/lib/api/integrations/virtualBackgrounds'
import { escapeHtml } from '@/lib/safety/escapeHtml'

interface ModelRequest {
  prompt: string
  max_tokens?: number
  model?: string
  add_context_from_internet?: boolean
  /** Asks for a JSON value of this shape. */
  response_json_schema?: object
}

interface EmailRequest {
  /** One address, or several joined by commas. */
  to: string
  subject: string
  text?: string
  html?: string
  /** Plain text, sent in both forms when neither is given. */
  body?: string
  [field: string]: unknown
}

interface TextMessageRequest {
  to: string
  body?: string
  message?: string
  [field: string]: unknown
}

/** Plain text as HTML: it may hold names and words of strangers, which must not become markup in somebody's inbox. */
const textToHtml = (plainText: string): string => escapeHtml(plainText).replace(/\r?\n/g, '<br>\n')

/** Asks the language model. With a schema the answer is the JSON value, else a record with the model's `text`. */
async function InvokeLLM<Answer = AnyRecord & { text: string }>(request: ModelRequest): Promise<Answer> {
  const answer = await apiRequest<AnyRecord>('POST', '/integrations/invoke-llm', request)
  if (request.response_json_schema) return readModelJson(answer) as Answer
  return { ...answer, text: answer.response || answer.text || '' } as Answer
}

function SendEmail<Answer = AnyRecord>(email: EmailRequest): Promise<Answer> {
  const { body, text, html } = email
  const isBodyOnly = body && !text && !html
  const complete = isBodyOnly ? { ...email, text: body, html: textToHtml(body) } : email
  return apiRequest<Answer>('POST', '/integrations/send-email', complete)
}

function SendSMS<Answer = AnyRecord>(message: TextMessageRequest): Promise<Answer> {
  const complete = message.message && !message.body ? { ...message, body: message.message } : message
  return apiRequest<Answer>('POST', '/integrations/send-sms', complete)
}

async function GenerateImage(request: object) {
  const answer = await apiRequest<AnyRecord>('POST', '/integrations/generate-image', request)
  return withImageUrl(answer, imageUrlOf(answer))
}

/** Services behind the API: language model, mail, text messages, files, pictures and virtual backgrounds. */
export const integrationsApi = {
  Core: {
    InvokeLLM,
    SendEmail,
    SendSMS,
    UploadFile: uploadFile,
    GenerateImage,
    GenerateBackground: generateBackground,
    UploadVirtualBackground: uploadVirtualBackground,
    ListVirtualBackgrounds: listVirtualBackgrounds,
    DeleteVirtualBackground: deleteVirtualBackground,
    ExtractDataFromUploadedFile: <Answer = AnyRecord>(request: object): Promise<Answer> =>
      apiRequest<Answer>('POST', '/integrations/extract-data', request),
  },
} as const
